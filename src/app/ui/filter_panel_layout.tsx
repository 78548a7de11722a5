import type { ReactNode } from 'react';
import styles from './filter_panel_layout.module.css';
import { Icon, type IconName } from './icon';

interface PanelLayoutProps {
  icon: IconName;
  /** Title of the panel on the left, which stays in place. */
  title: string;
  panelActions?: ReactNode;
  panel: ReactNode;
  /** Search field and buttons above the list, which stay in place, too. */
  tools: ReactNode;
  count: string;
  children: ReactNode;
}

/** A list for a wide window, with a panel beside it that filters it. */
export function FilterPanelLayout({
  icon,
  title,
  panelActions,
  panel,
  tools,
  count,
  children,
}: PanelLayoutProps) {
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
