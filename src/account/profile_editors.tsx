import { makeAutoObservable } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, type ReactNode, useState } from 'react';
import type { ProfileUpdateRequest } from '../app/net/user_service';
import { useClose } from '../app/shell/layers';
import { openDialog } from '../app/shell/open';
import { session } from '../app/stores/session_store';
import { Button, IconButton } from '../app/ui/button';
import { DialogCard, pickOption } from '../app/ui/dialogs';
import { TextArea, TextField } from '../app/ui/field';
import { ToastService } from '../app/ui/toast';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { pickDateTimeByCalendarSettings } from '../date_entry/pick';
import { birthdayOf } from './birthday_text';
import styles from './profile_editors.module.css';
import { saveProfile } from './session_flow';

export const editNickname = () =>
  openEditor('修改昵称', <TextEditor name="nickname" label="昵称" longest={20} isRequired />);

export const editBio = () => openEditor('修改简介', <TextEditor name="bio" label="简介" longest={200} />);

export const editInterests = () => openEditor('修改喜好', <InterestsEditor />);

const openEditor = (label: string, editor: ReactNode) => openDialog(editor, { label, transition: 'zoom' });

export const GENDERS = ['未设置', '男', '女'];

export async function editGender() {
  const current = session.profile?.gender ?? 0;
  const options = GENDERS.map((label, value) => ({ label, value }));
  const gender = await pickOption('修改性别', options, GENDERS[current] ? current : 0);
  if (gender !== undefined && gender !== current) await saveAndTell({ gender }, '性别');
}

export async function editBirthday() {
  const stored = birthdayOf(session.profile?.solarBirthday);
  const birthday = await pickDateTimeByCalendarSettings(
    stored ?? LocalDateTime.of(LocalDateTime.now().year - 25, 1, 1),
  );
  if (birthday) await saveAndTell({ solar_birthday: birthday.secondText }, '生日');
}

async function saveAndTell(change: ProfileUpdateRequest, label: string) {
  const problem = await saveProfile(change);
  if (!session.isSignedIn) return;
  if (problem) ToastService.error(`${label}更新失败：${problem}`);
  else ToastService.success(`${label}更新成功`);
}

interface EditorCardProps {
  label: string;
  /** What is to be sent; nothing when all is as it was. */
  change: () => ProfileUpdateRequest | undefined;
  children: (error: string) => ReactNode;
}

/** The frame of an editor. It stays open with what was typed until the back end has taken it. */
const EditorCard = observer(function EditorCard({ label, change, children }: EditorCardProps) {
  const close = useClose();
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState('');
  const save = async () => {
    const request = change();
    if (!request) return close();
    setSaving(true);
    const problem = await saveProfile(request);
    setSaving(false);
    setError(problem && `${label}更新失败：${problem}`);
    if (problem) return;
    ToastService.success(`${label}更新成功`);
    close();
  };
  return (
    <DialogCard
      onSubmit={save}
      title={`修改${label}`}
      width={480}
      buttons={
        <>
          <Button onClick={() => close()}>取消</Button>
          <Button kind="primary" type="submit" busy={saving}>
            保存
          </Button>
        </>
      }
    >
      {children(error)}
    </DialogCard>
  );
});

interface TextEditorProps {
  name: 'nickname' | 'bio';
  label: string;
  longest: number;
  isRequired?: boolean;
}

function TextEditor({ name, label, longest, isRequired }: TextEditorProps) {
  const before = session.profile?.[name] ?? '';
  const [text, setText] = useState(before);
  const change = () => {
    const value = isRequired ? text.trim() : text;
    return value === before || (isRequired && !value) ? undefined : { [name]: value };
  };
  const field = { 'aria-label': label, autoFocus: true, maxLength: longest, value: text, onChange: setText };
  return (
    <EditorCard label={label} change={change}>
      {(error) =>
        name === 'bio' ? (
          <TextArea {...field} placeholder="请输入个人简介" error={error} />
        ) : (
          <TextField {...field} placeholder={`请输入${label}`} autoComplete="nickname" error={error} />
        )
      }
    </EditorCard>
  );
}

/** A list of words, each in it once. */
export class TagListState {
  tags: string[];
  input = '';

  constructor(stored = '') {
    this.tags = stored
      .split(',')
      .map((tag) => tag.trim())
      .filter(Boolean);
    makeAutoObservable(this, {}, { autoBind: true });
  }

  get text() {
    return this.tags.join(',');
  }

  /** A comma ends a tag, as Enter does. */
  setInput(text: string) {
    this.input = text;
    if (/[，,]/.test(text)) this.add();
  }

  add() {
    const typed = this.input.split(/[，,]/).map((tag) => tag.trim());
    this.tags = [...new Set([...this.tags, ...typed.filter(Boolean)])];
    this.input = '';
  }

  remove(tag: string) {
    this.tags = this.tags.filter((one) => one !== tag);
  }
}

const InterestsEditor = observer(function InterestsEditor() {
  const [state] = useState(() => new TagListState(session.profile?.interests));
  const change = () => {
    state.add(); // what was typed and not yet added
    return state.text === (session.profile?.interests ?? '') ? undefined : { interests: state.text };
  };
  const addOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || !state.input) return;
    event.preventDefault();
    state.add();
  };
  return (
    <EditorCard label="喜好" change={change}>
      {(error) => (
        <>
          <ul className={styles.tags}>
            {state.tags.map((tag) => (
              <li key={tag}>
                {tag}
                <IconButton icon="close" size={16} label={`删除${tag}`} onClick={() => state.remove(tag)} />
              </li>
            ))}
          </ul>
          <TextField
            aria-label="新标签"
            placeholder="输入标签后按回车或逗号添加"
            autoFocus
            value={state.input}
            onChange={state.setInput}
            onKeyDown={addOnEnter}
            error={error}
            after={<IconButton icon="add" label="添加" onClick={state.add} />}
          />
        </>
      )}
    </EditorCard>
  );
});
