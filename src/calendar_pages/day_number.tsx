import styles from './day_number.module.css';

interface DayNumberProps {
  day: number;
  /** Character on the left, which marks for example a taboo day or a leap day. */
  mark?: string | false;
  /** Background color of the mark; gray by default. */
  background?: string;
  festive?: boolean;
}

/** The number in a month grid, between a mark on the left and one for festivals on the right. */
export function DayNumber({ day, mark, background, festive }: DayNumberProps) {
  return (
    <span className={styles.number}>
      {mark && <i style={{ background }}>{mark}</i>}
      {day}
      {festive && <i data-festive>节</i>}
    </span>
  );
}
