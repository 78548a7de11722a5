import { useState } from 'react';
import { DialogForm, DialogRows } from '../app/shell/dialogs';
import { useClose } from '../app/shell/layers';
import { Row } from '../app/ui/card';

/** Closes with the selected group once the user confirms. */
export function TagPickerDialog({ tags, current }: { tags: string[]; current?: string }) {
  const close = useClose();
  const [chosen, choose] = useState(current);
  return (
    <DialogForm title="选择标签" onSubmit={() => close(chosen)}>
      <DialogRows>
        {tags.map((tag) => (
          <Row key={tag} label={tag} selected={tag === chosen} onClick={() => choose(tag)} />
        ))}
      </DialogRows>
    </DialogForm>
  );
}
