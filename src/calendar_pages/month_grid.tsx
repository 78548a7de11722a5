import { observer } from 'mobx-react-lite';
import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  useDeferredValue,
  useLayoutEffect,
  useRef,
} from 'react';
import { today } from '../app/clock';
import { ToastService } from '../app/ui/toast';
import { type SolarDate, SolarMonth } from '../calendar_core/core/solar_date';
import { SolarTerm } from '../calendar_core/core/solar_term';
import styles from './month_grid.module.css';
import { useMonthSwipe } from './month_swipe';
import type { ShownMoment } from './shown_moment';

const WEEKDAYS = [...'日一二三四五六'];
/** Number of days that an arrow key moves by. */
const ARROW_DAYS: Readonly<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -7,
  ArrowDown: 7,
};
/**
 * Gap between the months on the strip, so that the border of the adjacent month is never visible.
 */
const GAP_PX = 8;

interface MonthGridProps {
  moment: ShownMoment;
  /** Renders the content of a day's cell. Must be stable, since cells are memoized. */
  renderDay: (date: SolarDate) => ReactNode;
  /** Background color of the tags in the cells. */
  tagColor?: string;
  /** Whether there are marks beside the day numbers. */
  hasMarks?: boolean;
}

/** The days of the shown month. Swipes and arrow keys change it. */
export const MonthGrid = observer(function MonthGrid({
  moment,
  renderDay,
  tagColor,
  hasMarks,
}: MonthGridProps) {
  const strip = useRef<HTMLDivElement>(null);
  const { date } = moment.time;
  const shown = numberOf(date.solarMonth);
  const middle = useDeferredMonth(shown);
  // Renders the adjacent months after the page has opened.
  const showsNeighbors = useDeferredValue(true, false);
  const swipe = useMonthSwipe(strip, {
    month: shown,
    distance: () => strip.current!.clientWidth + GAP_PX,
    changeMonth(by) {
      const exists = moment.after(by) !== undefined;
      if (exists) moment.step(by);
      else ToastService.show(by > 0 ? '日历到公元9999年为止' : '日历从公元1年开始');
      return exists;
    },
  });
  const keys = useArrowKeys(moment);
  return (
    <section
      className={styles.card}
      aria-label={date.solarMonth.text}
      data-tags={tagColor && true}
      data-marked={hasMarks}
      style={{ '--tag': tagColor }}
    >
      <div className={styles.weekdays} aria-hidden="true">
        {WEEKDAYS.map((name) => (
          <span key={name}>{name}</span>
        ))}
      </div>
      <div className={styles.window} {...swipe} {...keys}>
        <div ref={strip} className={styles.strip}>
          {inDocumentOrder([middle - 1, middle, middle + 1]).map((month, i) => (
            <div
              key={i}
              className={styles.month}
              inert={month !== shown}
              style={{ transform: shiftBy(month - shown) }}
            >
              {isValidMonth(month) && (showsNeighbors || month === shown) && (
                <Days
                  month={month}
                  selected={month === shown ? date.dayNumber : undefined}
                  today={today().dayNumber}
                  renderDay={renderDay}
                  onSelect={moment.showDate}
                />
              )}
            </div>
          ))}
        </div>
      </div>
    </section>
  );
});

/**
 * Makes only the shown day a tab stop. From there, the arrow keys move to any other day, even in
 * the next month.
 */
function useArrowKeys(moment: ShownMoment) {
  const grid = useRef<HTMLDivElement>(null);
  const hasMovedByKey = useRef(false);
  useLayoutEffect(() => {
    if (hasMovedByKey.current) {
      grid.current!.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus();
    }
    hasMovedByKey.current = false;
  });
  const onKeyDown = (event: KeyboardEvent) => {
    const next = event.key in ARROW_DAYS && moment.after(ARROW_DAYS[event.key], 'day');
    if (!next) return;
    event.preventDefault();
    hasMovedByKey.current = true;
    moment.show(next);
  };
  return { ref: grid, onKeyDown };
}

/** Months are numbered from the year 0. */
const numberOf = ({ year, month }: SolarMonth) => year * 12 + month - 1;
const monthOf = (number: number) => SolarMonth.of(Math.floor(number / 12), (number % 12) + 1);
const isValidMonth = (number: number) => number >= 12 && number < 120000;

/** Sorts months so that each keeps its DOM element while rendered, which minimizes DOM changes. */
const inDocumentOrder = (months: number[]) => months.sort((a, b) => (a % 3) - (b % 3));

const shiftBy = (months: number) =>
  months ? `translateX(calc(${months} * (100% + ${GAP_PX}px)))` : undefined;

/**
 * Returns the month whose neighbors are rendered as well. It changes after the shown month has been
 * rendered.
 */
function useDeferredMonth(shown: number) {
  const deferred = useDeferredValue(shown);
  return Math.abs(shown - deferred) <= 1 ? deferred : shown;
}

interface DaysProps extends Pick<MonthGridProps, 'renderDay'> {
  month: number;
  selected?: number;
  today: number;
  onSelect: (date: SolarDate) => void;
}

const Days = memo(function Days({ month, selected, today, renderDay, onSelect }: DaysProps) {
  return monthOf(month).days.map((date, i) => {
    const term = SolarTerm.beginningOn(date);
    return (
      <button
        key={i}
        type="button"
        className={styles.day}
        style={i === 0 ? { gridColumnStart: date.weekday + 1 } : undefined}
        aria-pressed={date.dayNumber === selected}
        tabIndex={date.dayNumber === selected ? 0 : -1}
        aria-current={date.dayNumber === today ? 'date' : undefined}
        data-term={term && (term.isJie ? 'jie' : 'qi')}
        onClick={() => onSelect(date)}
      >
        <DayContent date={date} renderDay={renderDay} />
      </button>
    );
  });
});

/** Memoized: selecting another day doesn't render it again. */
const DayContent = memo(
  ({ date, renderDay }: Pick<MonthGridProps, 'renderDay'> & { date: SolarDate }) => renderDay(date),
  (before, after) =>
    before.date.dayNumber === after.date.dayNumber && before.renderDay === after.renderDay,
);
