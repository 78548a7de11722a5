import type { ReactNode } from 'react';
import { Button } from './button';
import { Icon, type IconName } from './icon';
import styles from './status.module.css';
import { useRetryOnReturn } from './use_retry_online';

/** Loading indicator for what takes longer than a moment. */
export function Loading({ text = '加载中...' }: { text?: string }) {
  return (
    <div className={`${styles.status} ${styles.loading}`} role="status">
      <span className={styles.spinner}>
        <Icon name="taiji" size={40} />
      </span>
      <p>{text}</p>
    </div>
  );
}

interface EmptyStateProps {
  icon?: IconName;
  title: string;
  text?: ReactNode;
  /** Button below the text, such as one that adds content. */
  action?: ReactNode;
}

export function EmptyState({ icon = 'folder', title, text, action }: EmptyStateProps) {
  return (
    <div className={styles.status}>
      <Icon name={icon} size={48} />
      <h2>{title}</h2>
      {text && <p>{text}</p>}
      {action}
    </div>
  );
}

/** Reports above a list how many of its stored entries are corrupt. */
export const UnreadableEntriesNotice = ({ count }: { count: number }) =>
  count > 0 && (
    <p className={styles.unreadable}>另有 {count} 条内容已损坏，无法显示，仍保留在这台设备上</p>
  );

/** Reports that loading failed. Retries on request, and when the network or the user is back. */
export function LoadFailure({ text, onRetry }: { text: string; onRetry: () => void }) {
  useRetryOnReturn(onRetry);
  return (
    <EmptyState
      icon="warning"
      title="加载失败"
      text={text}
      action={<Button onClick={onRetry}>重试</Button>}
    />
  );
}
