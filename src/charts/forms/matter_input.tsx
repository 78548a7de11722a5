import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { DialogCard } from '../../app/shell/dialogs';
import { useClose } from '../../app/shell/layers';
import { openDialog } from '../../app/shell/open';
import { Button } from '../../app/ui/button';
import { TextArea } from '../../app/ui/field';

interface MatterInput {
  title: string;
  placeholder: string;
  form: { matter: string; setMatter(matter: string): void; snapshotMatter(): () => void };
}

export const openMatterInputDialog = (input: MatterInput) =>
  openDialog(<MatterInputDialog {...input} />, { label: input.title });

/**
 * Updates the form on every keystroke, so that neither a tap outside the dialog nor a phone that
 * discards the page loses text. Only canceling restores the previous one.
 */
const MatterInputDialog = observer(function MatterInputDialog({
  title,
  placeholder,
  form,
}: MatterInput) {
  const close = useClose();
  const [undo] = useState(form.snapshotMatter);
  const cancel = () => {
    undo();
    close();
  };
  const confirm = () => {
    form.setMatter(form.matter.trim()); // removes the line break added by Enter
    close();
  };
  return (
    <DialogCard
      title={title}
      width={420}
      onSubmit={confirm}
      buttons={
        <>
          <Button onClick={cancel}>取消</Button>
          <Button variant="primary" type="submit">
            确定
          </Button>
        </>
      }
    >
      <TextArea
        aria-label={title}
        placeholder={placeholder}
        value={form.matter}
        onChange={form.setMatter}
        autoFocus
      />
    </DialogCard>
  );
});
