import styles from './day_number.module.css';

interface DayNumberProps {
  day: number;
  /** A character at the left: a day to be careful with, or one that comes twice. */
  mark?: string | false;
  /** The ground of the mark, if it isn't grey. */
  ground?: string;
  festive?: boolean;
}

/** The number of a day in a month grid, between what marks the day. */
export function DayNumber({ day, mark, ground, festive }: DayNumberProps) {
  return (
    <span className={styles.number}>
      {mark && <i style={{ background: ground }}>{mark}</i>}
      {day}
      {festive && <i data-festive>节</i>}
    </span>
  );
}
