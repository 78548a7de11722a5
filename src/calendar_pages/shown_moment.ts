import { minuteNow } from '../app/clock';
import { observe } from '../app/observe';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';
import { dayNumberOf, SolarDate } from '../calendar_core/core/solar_date';

/**
 * What the arrows move by: "firstOfMonth" leads to the first day of another month, "month" to the
 * same day.
 */
export type StepUnit = 'hour' | 'day' | 'month' | 'year' | 'firstOfMonth';

/**
 * The moment that a calendar page shows, and the navigation to other moments. Follows the clock
 * until one is selected.
 */
export class ShownMoment {
  /** How often the user has selected a moment, including the same one again. */
  selectionCount = 0;

  constructor(
    public selected?: LocalDateTime,
    public unit: StepUnit = 'day',
  ) {
    observe(this);
  }

  get time(): LocalDateTime {
    return this.selected ?? minuteNow();
  }

  /**
   * Returns the moment that is this many steps later, or undefined outside of the years 1 to 9999.
   */
  after(steps: number, unit = this.unit): LocalDateTime | undefined {
    try {
      return moveBy(this.time, unit, steps);
    } catch {
      return undefined;
    }
  }

  step(steps: number) {
    this.select(this.after(steps) ?? this.selected);
  }

  show(time: LocalDateTime) {
    this.select(time);
  }

  /** Shows another day at the same time of day. */
  showDate(date: SolarDate) {
    this.select(this.time.onDate(date));
  }

  showNow() {
    this.select(undefined);
  }

  setUnit(unit: StepUnit) {
    this.unit = unit;
  }

  private select(time?: LocalDateTime) {
    this.selected = time;
    this.selectionCount++;
  }
}

/**
 * Returns a time moved by some units. A day that the new month lacks overflows into the next month.
 */
function moveBy(time: LocalDateTime, unit: StepUnit, steps: number): LocalDateTime {
  const { day, date } = time;
  if (unit === 'hour') return time.plusSeconds(steps * 3600);
  if (unit === 'day') return time.plusDays(steps);
  if (unit === 'firstOfMonth') return time.onDate(date.solarMonth.step(steps).firstDay);
  const target = date.solarMonth.step(unit === 'year' ? steps * 12 : steps);
  return time.onDate(SolarDate.ofDayNumber(dayNumberOf(target.year, target.month, day)));
}
