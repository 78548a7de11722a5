import type { ReactNode } from 'react';
import type { SolarDate } from '../calendar_core/core/civil';
import { LunarDate } from '../calendar_core/core/lunar';
import styles from './marked_day.module.css';

interface MarkedDayProps {
  date: SolarDate;
  pillar: ReactNode;
  /** Beside the number, at its left: a day to be careful with. */
  warning?: string | false;
  /** At the right of the number. */
  festive?: boolean;
  tags: readonly string[];
}

const MOST_TAGS = 4;

/** A day of the Taoist or the Buddhist month: number, pillar, lunar day and what is observed on it. */
export function MarkedDay({ date, pillar, warning, festive, tags }: MarkedDayProps) {
  const lunar = LunarDate.ofSolarDate(date);
  return (
    <>
      <span className={styles.number}>
        <i>{warning}</i>
        {date.day}
        <i data-festive>{festive && '节'}</i>
      </span>
      <span>{pillar}</span>
      <span className={styles.lunar} data-moon={lunar.day === 1 || lunar.day === 15 || undefined}>
        {lunar.dayName}
      </span>
      {tags.slice(0, MOST_TAGS).map((tag) => (
        <span key={tag} className={styles.tag}>
          {tag}
        </span>
      ))}
    </>
  );
}
