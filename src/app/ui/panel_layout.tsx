import type { ReactNode } from 'react';
import { Icon, type IconName } from './icon';
import styles from './panel_layout.module.css';

interface PanelLayoutProps {
  icon: IconName;
  /** Heads the panel at the left, which stays in place. */
  title: string;
  panelActions?: ReactNode;
  panel: ReactNode;
  /** Search field and buttons above the list; they stay in place too. */
  tools: ReactNode;
  /** How many entries the list has. */
  count: string;
  children: ReactNode;
}

/** A list in a wide window, with a panel beside it that narrows it. */
export function PanelLayout({ icon, title, panelActions, panel, tools, count, children }: PanelLayoutProps) {
  return (
    <div className={styles.layout}>
      <aside className={styles.panel}>
        <header>
          <Icon name={icon} size={18} />
          <h2>{title}</h2>
          {panelActions}
        </header>
        {panel}
      </aside>
      <div className={styles.main}>
        <div className={styles.tools}>{tools}</div>
        <p className={styles.count}>{count}</p>
        {children}
      </div>
    </div>
  );
}
