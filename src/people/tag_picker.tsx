import { useState } from 'react';
import { DialogForm, DialogRows } from '../app/shell/dialogs';
import { useClose } from '../app/shell/layers';
import { Row } from '../app/ui/card';

/** Lets the user select the group of a person. Closes with it when the user confirms. */
export function TagPickerDialog({ tags, current }: { tags: string[]; current?: string }) {
  const close = useClose();
  const [selected, setSelected] = useState(current);
  return (
    <DialogForm title="选择标签" onSubmit={() => close(selected)}>
      <DialogRows>
        {tags.map((tag) => (
          <Row key={tag} label={tag} selected={tag === selected} onClick={() => setSelected(tag)} />
        ))}
      </DialogRows>
    </DialogForm>
  );
}
