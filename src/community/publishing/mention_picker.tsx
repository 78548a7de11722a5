import { useState } from 'react';
import { DialogForm } from '../../app/shell/dialogs';
import { useClose } from '../../app/shell/layers';
import { openSheet } from '../../app/shell/open';
import { TextField } from '../../app/ui/field';

/** Asks for the name of a user to mention. */
export const pickMention = () => openSheet<string>(<MentionPicker />, { label: '选择要@的用户' });

function MentionPicker() {
  const close = useClose();
  const [name, setName] = useState('');
  const choose = () => name.trim() && close(name.trim());
  return (
    <DialogForm
      title="选择要@的用户"
      width={640}
      onSubmit={choose}
      submit="选择"
      disabled={!name.trim()}
    >
      <TextField
        icon="at"
        value={name}
        onChange={setName}
        placeholder="输入用户昵称"
        aria-label="用户昵称"
        autoFocus
      />
    </DialogForm>
  );
}
