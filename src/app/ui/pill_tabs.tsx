import styles from './pill_tabs.module.css';
import { tabListProps, tabProps } from './tabs';

interface PillTabsProps {
  tabs: readonly string[];
  selected: number;
  onSelect: (index: number) => void;
  /** Index of the tab with a red dot. */
  marked?: number;
}

/** Tabs for the bar of a wide window. A pill slides under the selected one. */
export function PillTabs({ tabs, selected, onSelect, marked }: PillTabsProps) {
  return (
    <span {...tabListProps()} className={styles.tabs} style={{ '--selected': selected }}>
      <i className={styles.pill} />
      {tabs.map((name, i) => (
        <button key={name} {...tabProps(i === selected)} onClick={() => onSelect(i)}>
          {name}
          {i === marked && <i className={styles.dot} />}
        </button>
      ))}
    </span>
  );
}
