import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { DialogForm } from '../../app/shell/dialogs';
import { useClose } from '../../app/shell/layers';
import { openDialog } from '../../app/shell/open';
import { TextArea, TextField } from '../../app/ui/field';
import type { FavoriteFoldersState } from './favorite_folders_state';
import styles from './folders.module.css';

/** Opens a dialog that creates a folder. It stays open until that has succeeded. */
export const openNewFolder = (folders: FavoriteFoldersState) =>
  openDialog(<NewFolderDialog folders={folders} />, { label: '新建收藏夹' });

const NewFolderDialog = observer(function NewFolderDialog({
  folders,
}: {
  folders: FavoriteFoldersState;
}) {
  const close = useClose();
  const [name, setName] = useState('');
  const [description, setDescription] = useState('');
  const [error, setError] = useState<string>();
  const save = async () => {
    if (!name.trim()) return setError('请输入收藏夹名称');
    if (await folders.create(name, description)) close();
  };
  return (
    <DialogForm
      title="新建收藏夹"
      onSubmit={save}
      submit="保存"
      busy={folders.requests.isPending('create')}
    >
      <div className={styles.fields}>
        <TextField
          aria-label="收藏夹名称"
          placeholder="收藏夹名称"
          autoComplete="off"
          autoFocus
          maxLength={30}
          value={name}
          error={error}
          onChange={(text) => {
            setName(text);
            setError(undefined);
          }}
        />
        <TextArea
          aria-label="收藏夹描述"
          placeholder="收藏夹描述（选填）"
          rows={2}
          maxLength={200}
          value={description}
          onChange={setDescription}
        />
      </div>
    </DialogForm>
  );
});
