import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { DialogCard } from '../../app/shell/dialogs';
import { useClose } from '../../app/shell/layers';
import { openSheet } from '../../app/shell/open';
import { Button, IconButton } from '../../app/ui/button';
import { TextField } from '../../app/ui/field';
import styles from './publishing.module.css';
import { TopicPickerState } from './topic_picker_state';

/** Lets the user select topics. Returns none if they cancel. */
export const pickTopics = async () =>
  (await openSheet<string[]>(<TopicPicker />, { label: '添加话题' })) ?? [];

const TopicPicker = observer(function TopicPicker() {
  const close = useClose();
  const [state] = useState(() => new TopicPickerState());
  const confirm = () => {
    state.addTyped();
    close(state.selected);
  };
  return (
    <DialogCard
      title="添加话题"
      width={640}
      onSubmit={state.addTyped}
      buttons={
        <>
          <Button onClick={() => close()}>取消</Button>
          <Button variant="primary" onClick={confirm}>
            确定
          </Button>
        </>
      }
    >
      <TextField
        icon="hash"
        value={state.text}
        onChange={state.setText}
        placeholder="输入话题（Enter 添加）"
        aria-label="话题"
        enterKeyHint="done"
        after={
          state.text && (
            <IconButton icon="close" label="清空" size={18} onClick={() => state.setText('')} />
          )
        }
      />
      <h3 className={styles.label}>推荐话题</h3>
      <div className={styles.chips}>
        {state.suggestions.map((topic) => (
          <button
            key={topic}
            type="button"
            aria-pressed={state.selected.includes(topic)}
            onClick={() => state.toggle(topic)}
          >
            # {topic}
          </button>
        ))}
      </div>
    </DialogCard>
  );
});
