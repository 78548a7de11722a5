import styles from './pill_tabs.module.css';

interface PillTabsProps {
  tabs: readonly string[];
  selected: number;
  onSelect: (index: number) => void;
  /** The tab with a red dot. */
  marked?: number;
}

/** Tabs for the bar of a wide window: a pill slides under the shown one. */
export function PillTabs({ tabs, selected, onSelect, marked }: PillTabsProps) {
  return (
    <span className={styles.tabs} role="tablist" style={{ '--selected': selected } as React.CSSProperties}>
      <i className={styles.pill} />
      {tabs.map((tab, i) => (
        <button key={tab} type="button" role="tab" aria-selected={i === selected} onClick={() => onSelect(i)}>
          {tab}
          {i === marked && <i className={styles.dot} />}
        </button>
      ))}
    </span>
  );
}
