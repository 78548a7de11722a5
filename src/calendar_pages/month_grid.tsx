import { observer } from 'mobx-react-lite';
import { type PointerEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import { wantsCalm } from '../app/ui/calm';
import type { SolarDate, SolarMonth } from '../calendar_core/core/civil';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { SolarTerm } from '../calendar_core/core/solar_term';
import styles from './month_grid.module.css';
import type { ShownMoment } from './shown_moment';

const WEEKDAYS = [...'日一二三四五六'];
/** A drag is one from here on; a tap stays a tap. */
const DRAG_PX = 8;
const FLING_PX_PER_MS = 0.3;

interface MonthGridProps {
  at: ShownMoment;
  /** What a cell shows of its day, from the top down. */
  day: (date: SolarDate) => ReactNode;
  /** The ground of the tags in the cells. */
  tag?: string;
}

/** The month of the shown moment; a swipe, wherever it is let go, leads to the next one at once. */
export const MonthGrid = observer(function MonthGrid({ at, day, tag }: MonthGridProps) {
  const strip = useRef<HTMLDivElement>(null);
  const month = at.time.date.solarMonth;
  const drag = useMonthDrag(strip, at, month.firstDay.dayNumber);
  const neighbour = (step: number) => at.after(step)?.date.solarMonth;
  return (
    <section className={styles.card} aria-label={month.text} style={{ '--tag': tag } as React.CSSProperties}>
      <div className={styles.weekdays} aria-hidden="true">
        {WEEKDAYS.map((name) => (
          <span key={name}>{name}</span>
        ))}
      </div>
      <div className={styles.window} {...drag}>
        <div ref={strip} className={styles.strip}>
          {[-1, 0, 1].map((step) => {
            const shown = step ? neighbour(step) : month;
            return (
              <div key={shown?.text ?? step} className={styles.month} data-step={step} inert={step !== 0}>
                {shown && <Days month={shown} at={at} day={day} />}
              </div>
            );
          })}
        </div>
      </div>
    </section>
  );
});

const Days = observer(function Days({ month, at, day }: MonthGridProps & { month: SolarMonth }) {
  const today = LocalDateTime.nowOnDevice().date.dayNumber;
  return month.days.map((date, i) => {
    const term = SolarTerm.beginningOn(date);
    return (
      <button
        key={date.dayNumber}
        type="button"
        className={styles.day}
        style={i === 0 ? { gridColumnStart: date.weekday + 1 } : undefined}
        aria-pressed={date.dayNumber === at.time.date.dayNumber}
        aria-current={date.dayNumber === today ? 'date' : undefined}
        data-term={term && (term.isJie ? 'jie' : 'qi')}
        onClick={() => at.showDate(date)}
      >
        {day(date)}
      </button>
    );
  });
});

/**
 * Lets a finger or mouse draw the months sideways. The moment changes as soon as the drag ends; only the picture takes
 * its time, so that swipes which follow quickly all count.
 */
function useMonthDrag(strip: React.RefObject<HTMLDivElement | null>, at: ShownMoment, first: number) {
  const hold = useRef<{ x: number; time: number; moved: number }>(undefined);
  const drawn = useRef(0);
  const shownBefore = useRef(first);

  const settle = (way: number) => {
    const element = strip.current!;
    element.style.transform = '';
    const calm = wantsCalm();
    if (way && !calm) {
      const frames = [{ transform: `translateX(${way}px)` }, { transform: 'none' }];
      element.animate(frames, { duration: 200, easing: 'cubic-bezier(0.215, 0.61, 0.355, 1)' });
    }
  };

  useLayoutEffect(() => {
    if (first === shownBefore.current) return;
    settle(drawn.current + Math.sign(first - shownBefore.current) * strip.current!.clientWidth);
    shownBefore.current = first;
    drawn.current = 0;
  });

  return {
    onPointerDown(event: PointerEvent) {
      if (event.button === 0) hold.current = { x: event.clientX, time: event.timeStamp, moved: 0 };
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (!hold.current) return;
      const moved = event.clientX - hold.current.x;
      if (!drawn.current && Math.abs(moved) < DRAG_PX) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      hold.current.moved = moved;
      drawn.current = moved;
      strip.current!.style.transform = `translateX(${moved}px)`;
    },
    onPointerUp(event: PointerEvent) {
      const { time, moved } = hold.current ?? { time: 0, moved: 0 };
      hold.current = undefined;
      if (!moved) return;
      const far = Math.abs(moved) > strip.current!.clientWidth / 5;
      const fast = Math.abs(moved) / (event.timeStamp - time) > FLING_PX_PER_MS;
      const step = moved < 0 ? 1 : -1;
      if ((far || fast) && at.after(step)) return at.step(step);
      drawn.current = 0;
      settle(moved);
    },
    onPointerCancel() {
      hold.current = undefined;
      settle(drawn.current);
      drawn.current = 0;
    },
  };
}
