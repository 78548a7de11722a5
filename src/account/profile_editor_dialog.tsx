import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import type { ProfileUpdateRequest } from '../app/net/user_service';
import { DialogForm } from '../app/shell/dialogs';
import { useBackHandler, useClose } from '../app/shell/layers';
import { confirmLeaveForm } from '../app/shell/save_prompt';
import { saveProfile } from '../app/shell/session_flow';
import { ToastService } from '../app/ui/toast';

interface ProfileEditorDialogProps {
  label: string;
  /** Returns what to save, or undefined if nothing has changed. */
  getChanges: () => ProfileUpdateRequest | undefined;
  children: (error: string) => ReactNode;
}

/** The dialog of a profile editor. Stays open with the input until the back end has accepted it. */
export const ProfileEditorDialog = observer(function ProfileEditorDialog({
  label,
  getChanges,
  children,
}: ProfileEditorDialogProps) {
  const close = useClose();
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState('');
  /** Returns whether there is nothing left to save. */
  const save = async () => {
    const request = getChanges();
    if (!request) return true;
    setSaving(true);
    const saveError = await saveProfile(request);
    setSaving(false);
    setError(saveError && `${label}更新失败：${saveError}`);
    if (!saveError) ToastService.success(`${label}更新成功`);
    return !saveError;
  };
  useBackHandler(() => saving || confirmLeaveForm({ changed: getChanges() !== undefined, save }));
  const submit = async () => (await save()) && close();
  return (
    <DialogForm title={`修改${label}`} width={480} onSubmit={submit} submit="保存" busy={saving}>
      {children(error)}
    </DialogForm>
  );
});
