import { preferences } from '../stores/preferences';
import { Button } from '../ui/button';
import { DialogCard } from './dialogs';
import { useClose } from './layers';
import { openDialog } from './open';

const PROMPTED_KEY = 'install_advised';

/**
 * Asks users of Safari, and of every browser on iPhones, to install the application: these browsers
 * delete a site's data after seven days of use without a visit, unless the site is installed. An
 * installed application starts with an empty storage, so the prompt comes before anything is
 * entered.
 */
export async function promptInstall() {
  const isWebKit = 'GestureEvent' in window;
  if (
    !isWebKit ||
    matchMedia('(display-mode: standalone)').matches ||
    preferences.getBool(PROMPTED_KEY)
  ) {
    return;
  }
  await openDialog(<InstallPrompt />, { label: '请先安装到设备' });
  await preferences.trySet(PROMPTED_KEY, true);
}

/**
 * Browsers inside other applications can't install anything. On iPhones, their user agent lacks
 * "Safari".
 */
const isInAppBrowser = () => !navigator.userAgent.includes('Safari/');

function InstallPrompt() {
  const close = useClose();
  const isTouchDevice = navigator.maxTouchPoints > 0;
  return (
    <DialogCard
      title={isTouchDevice ? '请先添加到主屏幕' : '请先添加到程序坞'}
      buttons={
        <Button variant="primary" onClick={() => close()}>
          知道了
        </Button>
      }
    >
      <p>
        命库、排盘记录和笔记只保存在这台设备上。七天没有打开网站，这个浏览器就可能删除它们；安装后的应用不受影响。
      </p>
      <p style={{ marginTop: 'var(--gap-3)' }}>
        {isInAppBrowser() &&
          '这里无法添加。请先点击右上角的“···”，选择“在浏览器中打开”，再在浏览器中操作：'}
        {isTouchDevice
          ? '点击浏览器的“分享”按钮，选择“添加到主屏幕”'
          : '在“文件”菜单中选择“添加到程序坞”'}
        ，然后从那里打开。请在录入资料之前安装：安装后的应用不会带上浏览器里已有的内容。
      </p>
    </DialogCard>
  );
}
