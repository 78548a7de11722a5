import { useState } from 'react';
import { errorText } from '../app/net/error_text';
import { UserService } from '../app/net/user_service';
import { DialogCard } from '../app/shell/dialogs';
import { useClose } from '../app/shell/layers';
import { openDialog } from '../app/shell/open';
import { pages } from '../app/shell/pages';
import { deleteDatabases } from '../app/stores/indexed_db_table';
import { preferences } from '../app/stores/preferences';
import { session } from '../app/stores/session_store';
import { Button } from '../app/ui/button';
import { ToastService } from '../app/ui/toast';
import styles from './delete_account.module.css';

interface Answer {
  clearDevice: boolean;
}

/** Deletes the account on the server and, if the user chooses so, the data on this device. */
export async function deleteAccount() {
  const answer = await openDialog<Answer>(<DeleteAccountDialog />, { label: '注销账户' });
  const { userId } = session;
  if (!answer || !userId) return;
  ToastService.info('正在注销账户...');
  try {
    await UserService.deleteAccount(userId);
  } catch (error) {
    return ToastService.error(`注销失败：${errorText(error)}`);
  }
  await session.logout();
  pages.signOut();
  ToastService.success('账户已注销');
  if (answer.clearDevice) await deleteDatabases();
  preferences.reloadOtherTabs();
  if (answer.clearDevice) location.reload();
}

function DeleteAccountDialog() {
  const close = useClose();
  const [clearDevice, setClearDevice] = useState(false);
  return (
    <DialogCard
      title="注销账户"
      width={480}
      buttons={
        <>
          <Button onClick={() => close()}>取消</Button>
          <Button variant="danger" onClick={() => close({ clearDevice })}>
            确认注销
          </Button>
        </>
      }
    >
      <div className={styles.text}>
        <p>注销账户后，您的所有数据将被永久删除，包括：</p>
        <ul>
          <li>个人资料和头像</li>
          <li>发布的所有内容</li>
          <li>关注关系和粉丝</li>
        </ul>
        <strong>此操作不可撤销，请谨慎操作！</strong>
        <label>
          <input
            type="checkbox"
            checked={clearDevice}
            onChange={(event) => setClearDevice(event.target.checked)}
          />
          同时清除此设备上的人物、排盘和笔记
        </label>
      </div>
    </DialogCard>
  );
}
