import styles from './day_number.module.css';

interface DayNumberProps {
  day: number;
  /** A character on the left, for a taboo day or one that occurs twice. */
  mark?: string | false;
  /** Background color of the mark; gray by default. */
  background?: string;
  festive?: boolean;
}

/** The number of a day in a month grid, between its marks. */
export function DayNumber({ day, mark, background, festive }: DayNumberProps) {
  return (
    <span className={styles.number}>
      {mark && <i style={{ background }}>{mark}</i>}
      {day}
      {festive && <i data-festive>节</i>}
    </span>
  );
}
