import { type ReactNode, useState } from 'react';
import { PendingRequests } from '../app/net/pending_requests';
import type { ProfileUpdateRequest } from '../app/net/user_service';
import { pickOption } from '../app/shell/dialogs';
import { openDialog } from '../app/shell/open';
import { saveProfile } from '../app/shell/session_flow';
import { session } from '../app/stores/session_store';
import { TextArea, TextField } from '../app/ui/field';
import { ToastService } from '../app/ui/toast';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { pickDateTimeByCalendarSettings } from '../date_picker/open_date_picker';
import { parseBirthday } from './birthday';
import { InterestsEditor } from './interests_editor';
import { ProfileEditorDialog } from './profile_editor_dialog';

export const editNickname = () =>
  openEditor('修改昵称', <TextEditor name="nickname" label="昵称" maxLength={20} isRequired />);

export const editBio = () =>
  openEditor('修改简介', <TextEditor name="bio" label="简介" maxLength={200} />);

export const editInterests = () => openEditor('修改喜好', <InterestsEditor />);

const openEditor = (label: string, editor: ReactNode) =>
  openDialog(editor, { label, transition: 'zoom' });

export const GENDERS = ['未设置', '男', '女'];

export async function editGender() {
  const current = session.profile?.gender ?? 0;
  const options = GENDERS.map((label, value) => ({ label, value }));
  const gender = await pickOption('修改性别', options, GENDERS[current] ? current : 0);
  if (gender !== undefined && gender !== current) await saveAndNotify({ gender }, '性别');
}

export async function editBirthday() {
  const stored = parseBirthday(session.profile?.solarBirthday);
  const birthday = await pickDateTimeByCalendarSettings(
    stored ?? LocalDateTime.of(LocalDateTime.now().year - 25, 1, 1),
    'birth',
  );
  if (birthday) await saveAndNotify({ solar_birthday: birthday.secondText }, '生日');
}

const pendingSaves = new PendingRequests();

export const isSavingProfileField = (label: '性别' | '生日') => pendingSaves.isPending(label);

const saveAndNotify = (change: ProfileUpdateRequest, label: '性别' | '生日') =>
  pendingSaves.run(label, async () => {
    const error = await saveProfile(change);
    if (!session.isSignedIn) return;
    if (error) ToastService.error(`${label}更新失败：${error}`);
    else ToastService.success(`${label}更新成功`);
  });

interface TextEditorProps {
  name: 'nickname' | 'bio';
  label: string;
  maxLength: number;
  isRequired?: boolean;
}

function TextEditor({ name, label, maxLength, isRequired }: TextEditorProps) {
  const savedText = session.profile?.[name] ?? '';
  const [text, setText] = useState(savedText);
  const change = () => {
    const value = isRequired ? text.trim() : text;
    return value === savedText || (isRequired && !value) ? undefined : { [name]: value };
  };
  const field = { 'aria-label': label, autoFocus: true, maxLength, value: text, onChange: setText };
  return (
    <ProfileEditorDialog label={label} getChanges={change}>
      {(error) =>
        name === 'bio' ? (
          <TextArea {...field} placeholder="请输入个人简介" error={error} />
        ) : (
          <TextField
            {...field}
            placeholder={`请输入${label}`}
            autoComplete="nickname"
            error={error}
          />
        )
      }
    </ProfileEditorDialog>
  );
}
