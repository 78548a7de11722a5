import { confirmDialog } from '../app/shell/dialogs';
import { signOut } from '../app/shell/session_flow';
import { hasUnsavedChanges } from '../app/shell/unsaved_work';
import { Button } from '../app/ui/button';

export function LogoutButton() {
  return (
    <Button variant="danger" icon="logout" style={{ width: '100%' }} onClick={confirmLogout}>
      退出登录
    </Button>
  );
}

async function confirmLogout() {
  const agreed = await confirmDialog({
    title: '确认退出',
    text: (
      <>
        {hasUnsavedChanges()
          ? '有排盘或笔记尚未保存，退出后将会丢失。您确定要退出登录吗？'
          : '您确定要退出登录吗？退出后需要重新登录才能使用完整功能。'}
        <br />
        命库和排盘记录仍会保留在此设备上，之后在这里登录的人也能看到。
      </>
    ),
    confirmLabel: '退出',
    danger: true,
  });
  if (agreed) await signOut();
}
