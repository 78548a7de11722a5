import { useState } from 'react';
import { useClose } from '../app/shell/layers';
import { Button } from '../app/ui/button';
import { DialogCard } from '../app/ui/dialogs';
import { Icon } from '../app/ui/icon';
import styles from './tag_picker.module.css';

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
      <ul className={styles.tags}>
        {tags.map((tag) => (
          <li key={tag}>
            <button type="button" aria-pressed={tag === chosen} onClick={() => choose(tag)}>
              {tag}
              <Icon name="check" size={20} />
            </button>
          </li>
        ))}
      </ul>
    </DialogCard>
  );
}
