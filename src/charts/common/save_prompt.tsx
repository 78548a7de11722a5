import { useClose } from '../../app/shell/layers';
import { Button } from '../../app/ui/button';
import { DialogCard } from '../../app/ui/dialogs';
import { isWide, useLayout } from '../../app/ui/use_layout';

export function SavePrompt() {
  const close = useClose();
  const wide = isWide(useLayout());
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
      <p style={{ color: 'var(--text-soft)' }}>{wide ? '当前卦象尚未保存，是否保存后再返回？' : '是否保存记录？'}</p>
    </DialogCard>
  );
}
