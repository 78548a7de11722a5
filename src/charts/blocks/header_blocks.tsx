import type { ReactNode } from 'react';
import { Icon } from '../../app/ui/icon';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { LunarDate } from '../../calendar_core/core/lunar';
import { FourPillars, type PillarRule } from '../../calendar_core/core/pillars';
import { lunarMonthDisplayName } from '../../calendar_core/core/text';
import { voidBranchesText } from '../rules/void_branches';
import styles from './header_blocks.module.css';

interface DateHeaderBlockProps {
  time: LocalDateTime;
  /** To which day 23:00 to 23:59 belongs. */
  rule?: PillarRule;
}

/** When a chart was cast: solar and lunar date, four pillars and the branches that the day's ten leaves out. */
export function DateHeaderBlock({ time, rule }: DateHeaderBlockProps) {
  const pillars = FourPillars.of(time, rule);
  const lunar = LunarDate.ofSolarDate(time.date);
  return (
    <section className={styles.block}>
      <div className={styles.dates}>
        <span className={styles.date}>
          <b className={styles.year}>{time.year}</b>
          <b>{time.month}</b>
          <i>/</i>
          <b>{time.day}</b>
        </span>
        <span className={styles.time}>{time.clockText}</span>
        <span className={styles.lunar}>
          {lunarMonthDisplayName(lunar.lunarMonth.name)}
          {lunar.dayName}
        </span>
      </div>
      <div className={styles.pillars}>
        {pillars.all.map((pillar, i) => (
          <b key={i} data-day={i === 2 || undefined}>
            {pillar.name}
          </b>
        ))}
        <span className={styles.void}>{voidBranchesText(pillars.dayPillar)}</span>
      </div>
    </section>
  );
}

/** So many characters find room in two lines of a phone. */
const SHORT = 36;

interface OwnerMethodMatterBlockProps {
  owner?: string;
  method: ReactNode;
  matter?: string;
}

/** For whom a chart was cast, how, and about what. */
export function OwnerMethodMatterBlock({ owner, method, matter }: OwnerMethodMatterBlockProps) {
  return (
    <dl className={`${styles.block} ${styles.facts}`}>
      <div>
        <dt>卦主</dt>
        <dd>{owner || '未设置'}</dd>
      </div>
      <div>
        <dt>方式</dt>
        <dd>{method}</dd>
      </div>
      <div>
        <dt>事项</dt>
        <dd>{matter && matter.length > SHORT ? <LongText text={matter} /> : matter || '未设置分析事项'}</dd>
      </div>
    </dl>
  );
}

/** Shows its beginning, so that the board stays in sight; a tap shows all of it. */
const LongText = ({ text }: { text: string }) => (
  <details className={styles.long}>
    <summary>
      <span>{text}</span>
      <Icon name="down" size={16} />
    </summary>
  </details>
);
