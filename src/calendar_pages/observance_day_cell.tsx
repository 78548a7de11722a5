import type { ReactNode } from 'react';
import { LunarDate } from '../calendar_core/core/lunar_date';
import type { SolarDate } from '../calendar_core/core/solar_date';
import { DayNumber } from './day_number';
import styles from './observance_day_cell.module.css';

interface ObservanceDayCellProps {
  date: SolarDate;
  pillar: ReactNode;
  /** A character that marks taboo days. */
  warning?: string | false;
  festive?: boolean;
  /** Possible observances, and whether they apply to this day. */
  tags: Readonly<Record<string, boolean>>;
}

const MAX_TAGS = 4;

/**
 * Content of a cell in the Taoist or Buddhist calendar: number, pillar, lunar day and observances.
 */
export function ObservanceDayCell({
  date,
  pillar,
  warning,
  festive,
  tags,
}: ObservanceDayCellProps) {
  const lunar = LunarDate.ofSolarDate(date);
  const observed = Object.keys(tags).filter((tag) => tags[tag]);
  return (
    <>
      <DayNumber day={date.day} mark={warning} festive={festive} />
      {pillar}
      <span className={styles.lunar} data-moon={lunar.day === 1 || lunar.day === 15 || undefined}>
        {lunar.dayName}
      </span>
      {observed.slice(0, MAX_TAGS).map((tag) => (
        <span key={tag} className={styles.tag}>
          {tag}
        </span>
      ))}
    </>
  );
}
