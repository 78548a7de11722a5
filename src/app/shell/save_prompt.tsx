import { Button } from '../ui/button';
import { DialogCard } from './dialogs';
import { useClose } from './layers';
import { openDialog } from './open';

/** What to do with something unsaved; nothing when the user stays. */
export type SavePromptResult = 'save' | 'leave' | undefined;

export const promptToSave = (text: string, label = '保存记录') =>
  openDialog<SavePromptResult>(<SavePrompt text={text} />, { label, transition: 'zoom' });

interface UnsavedForm {
  /** Whether something in it is saved nowhere. */
  changed: boolean;
  /** Saves it and says so, or says why not. */
  save(): Promise<boolean>;
  /** Told that it isn't wanted. */
  drop?(): unknown;
}

/** What back does in a form: it is left once all of it is saved or not wanted. */
export async function confirmLeaveForm(form: UnsavedForm): Promise<boolean> {
  if (!form.changed) return true;
  const answer = await promptToSave('修改尚未保存，是否保存后再返回？', '保存修改');
  if (answer === 'leave') await form.drop?.();
  return answer === 'save' ? form.save() : answer === 'leave';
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
          <Button kind="primary" icon="save" onClick={() => close('save')}>
            保存
          </Button>
        </>
      }
    >
      <p style={{ color: 'var(--text-soft)' }}>{text}</p>
    </DialogCard>
  );
}
