import { useLayoutEffect, useRef, useState } from 'react';
import { Button } from '../ui/button';
import { Icon } from '../ui/icon';
import { DialogCard } from './dialogs';
import { useClose } from './layers';
import styles from './privacy_dialog.module.css';

export type OpenAgreement = (title: '用户协议' | '隐私政策') => void;

const COLLECTED = [
  '设备信息：设备型号、操作系统版本等，用于优化应用兼容性和性能',
  '网络信息：网络状态、IP地址等，用于提供网络服务',
  '位置信息：用于提供基于位置的服务（如时间选择功能）',
  '存储权限：用于保存和读取您的内容、图片等数据',
  '传感器信息：指南针、加速度计等传感器数据，仅用于指南针功能显示方向，数据仅在本地使用，不会上传',
  '账号信息：手机号、昵称等，用于账号登录和用户服务',
];

const PURPOSES = [
  '提供、维护和改进我们的服务',
  '保障账号安全和应用正常运行',
  '优化用户体验和功能性能',
  '遵守法律法规要求',
];

/** ID of the same dialog in index.html, which can be read before the application has loaded. */
export const TERMS_ID = 'terms';

/**
 * Replaces the prerendered terms. Restores their scroll position and clicks the button that was
 * pressed there.
 */
function replacePrerenderedTerms(text: HTMLElement) {
  const prerendered = document.getElementById(TERMS_ID);
  if (!prerendered) return;
  text.parentElement!.scrollTop = prerendered.querySelector(`.${styles.text}`)!
    .parentElement!.scrollTop;
  const pressed = [...prerendered.querySelectorAll('button')].findIndex(
    (button) => button.ariaBusy,
  );
  prerendered.remove();
  text.closest('[role="dialog"]')!.querySelectorAll('button')[pressed]?.click();
}

/** Can only be closed by agreeing, or by leaving the application. */
export function PrivacyConsentDialog({ openAgreement }: { openAgreement: OpenAgreement }) {
  const close = useClose();
  const [declined, setDeclined] = useState(false);
  const text = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => replacePrerenderedTerms(text.current!), []);

  if (declined) {
    return (
      <DialogCard
        title="已退出"
        buttons={<Button onClick={() => setDeclined(false)}>重新查看</Button>}
      >
        <p className={styles.text}>
          您未同意隐私条款，应用没有启动，也没有保存任何信息。现在可以关闭此页面。
        </p>
      </DialogCard>
    );
  }
  return (
    <DialogCard
      width={520}
      title={
        <span className={styles.title}>
          <Icon name="shield" />
          隐私保护提示
        </span>
      }
      buttons={
        <>
          <Button onClick={() => setDeclined(true)}>不同意并退出</Button>
          <Button variant="primary" onClick={() => close()}>
            同意
          </Button>
        </>
      }
    >
      <div ref={text} className={styles.text}>
        <p>
          我们非常重视您的个人信息和隐私保护。为了向您提供更好的服务，我们会依据《用户协议》和《隐私政策》收集、使用必要的信息。
        </p>
        <h3>我们可能收集的信息包括：</h3>
        <BulletList items={COLLECTED} />
        <h3>我们使用这些信息的目的：</h3>
        <BulletList items={PURPOSES} />
        <p className={styles.links}>
          详细内容请查看
          <button type="button" onClick={() => openAgreement('用户协议')}>
            《用户协议》
          </button>
          和
          <button type="button" onClick={() => openAgreement('隐私政策')}>
            《隐私政策》
          </button>
        </p>
      </div>
    </DialogCard>
  );
}

function BulletList({ items }: { items: string[] }) {
  return (
    <ul>
      {items.map((item) => (
        <li key={item}>{item}</li>
      ))}
    </ul>
  );
}
