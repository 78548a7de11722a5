import { Button } from '../ui/button';
import { DialogCard } from './dialogs';
import { useClose } from './layers';
import { openDialog } from './open';

/** The user's choice for unsaved changes; undefined if they stay. */
export type SavePromptResult = 'save' | 'leave' | undefined;

export const promptToSave = (text: string, label = '保存记录') =>
  openDialog<SavePromptResult>(<SavePrompt text={text} />, { label, transition: 'zoom' });

interface UnsavedForm {
  changed: boolean;
  /** Saves the form and reports success or failure. */
  save(): Promise<boolean>;
  /** Discards the changes. */
  discard?(): unknown;
}

/** Handles back in a form. Resolves to true once all changes are saved or discarded. */
export async function confirmLeaveForm(form: UnsavedForm): Promise<boolean> {
  if (!form.changed) return true;
  const choice = await promptToSave('修改尚未保存，是否保存后再返回？', '保存修改');
  if (choice === 'leave') await form.discard?.();
  return choice === 'save' ? form.save() : choice === 'leave';
}

function SavePrompt({ text }: { text: string }) {
  const close = useClose();
  return (
    <DialogCard
      title="未保存"
      width={360}
      buttons={
        <>
          <Button onClick={() => close('leave')}>不保存</Button>
          <Button variant="primary" icon="save" onClick={() => close('save')}>
            保存
          </Button>
        </>
      }
    >
      <p style={{ color: 'var(--text-soft)' }}>{text}</p>
    </DialogCard>
  );
}
