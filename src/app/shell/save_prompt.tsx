import { Button } from '../ui/button';
import { DialogCard } from './dialogs';
import { useClose } from './layers';
import { openDialog } from './open';

/** What to do with something unsaved; nothing when the user stays. */
export type LeaveAnswer = 'save' | 'leave' | undefined;

export const askToSave = (text: string, label = '保存记录') =>
  openDialog<LeaveAnswer>(<SavePrompt text={text} />, { label, transition: 'zoom' });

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
