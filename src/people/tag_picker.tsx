import { useState } from 'react';
import { DialogCard, DialogRows } from '../app/shell/dialogs';
import { useClose } from '../app/shell/layers';
import { Button } from '../app/ui/button';
import { Row } from '../app/ui/card';

/** Closes with the chosen group; nothing changes before "确定". */
export function TagPickerDialog({ tags, current }: { tags: string[]; current?: string }) {
  const close = useClose();
  const [chosen, choose] = useState(current);
  return (
    <DialogCard
      title="选择标签"
      buttons={
        <>
          <Button onClick={() => close()}>取消</Button>
          <Button kind="primary" onClick={() => close(chosen)}>
            确定
          </Button>
        </>
      }
    >
      <DialogRows>
        {tags.map((tag) => (
          <Row key={tag} label={tag} chosen={tag === chosen} onClick={() => choose(tag)} />
        ))}
      </DialogRows>
    </DialogCard>
  );
}
