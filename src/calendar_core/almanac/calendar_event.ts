import { CalendarValue } from '../core/calendar_value';
import { type Ganzhi, indexOfName, STEMS } from '../core/cycle';
import { LunarMonth } from '../core/lunar_date';
import { mod } from '../core/numbers';
import { dayPillar } from '../core/pillars';
import { SolarDate, SolarMonth } from '../core/solar_date';
import { SolarTerm } from '../core/solar_term';

// Yearly events are encoded as rules of nine characters: a marker, the kind, its values (a month or
// a solar term; a day, a week, a stem or a branch; a weekday or days), the days to add, and the
// first year in three characters.

const ALPHABET = '0123456789ABCDEFGHIJKLMNOPQRSTU_VWXYZabcdefghijklmnopqrstuvwxyz';
const ZERO = ALPHABET.indexOf('_');

/** The index is the code. */
const KINDS = [
  '公历日期',
  '几月第几个星期几',
  '农历日期',
  '节气日期',
  '节气天干',
  '节气地支',
] as const;

export class CalendarEvent extends CalendarValue {
  static of(data: string, label = '') {
    if (data.length !== 9) throw new RangeError(`illegal event data: ${data}`);
    return new CalendarEvent(label, data);
  }

  /** Returns the event on the first day with a stem, from `days` after a solar term on. */
  static ofTermAndStem(term: number, days: number, stem: string) {
    const characters = [term, indexOfName(STEMS, stem), days].map(
      (value) => ALPHABET[value + ZERO],
    );
    return CalendarEvent.of(`@4${characters.join('')}_000`);
  }

  private constructor(
    readonly label: string,
    readonly data: string,
  ) {
    super();
  }

  get text() {
    return this.label || this.data;
  }

  get kind() {
    return KINDS.find((_, code) => ALPHABET[code] === this.data[1]);
  }

  get startYear() {
    return [...this.data.slice(6)].reduce(
      (year, digit) => year * ALPHABET.length + ALPHABET.indexOf(digit),
      0,
    );
  }

  dateIn(year: number): SolarDate | undefined {
    return year < this.startYear ? undefined : this.baseDate(year)?.addDays(this.value(5));
  }

  private value(position: number) {
    return ALPHABET.indexOf(this.data[position]) - ZERO;
  }

  private baseDate(year: number): SolarDate | undefined {
    const first = this.value(2);
    const second = this.value(3);
    const third = this.value(4);
    const [monthYear, month] = first > 12 ? [year + 1, 1] : [year, first];
    switch (this.kind) {
      case '公历日期': {
        const { dayCount } = SolarMonth.of(monthYear, month);
        return this.dayOfMonth(dayCount, (day) => SolarDate.of(monthYear, month, day));
      }
      case '农历日期': {
        const { dayCount, firstDayNumber } = LunarMonth.of(monthYear, month);
        return this.dayOfMonth(dayCount, (day) => SolarDate.ofDayNumber(firstDayNumber + day - 1));
      }
      case '几月第几个星期几':
        return weekdayOfMonth(SolarMonth.of(year, first), second, third);
      case '节气日期':
        return this.termDate(year);
      case '节气天干':
        return firstDayFrom(this.termDate(year), ({ stem }) => second - stem.index, 10);
      case '节气地支':
        return firstDayFrom(this.termDate(year), ({ branch }) => second - branch.index, 12);
    }
  }

  private termDate(year: number) {
    return SolarTerm.of(year, this.value(2)).solarDate.addDays(this.value(4));
  }

  /**
   * If the month is too short, `fallbackDays` count from its end if positive, from the missing day
   * if negative; 0 means none.
   */
  private dayOfMonth(dayCount: number, dateOf: (day: number) => SolarDate) {
    const day = this.value(3);
    const fallbackDays = this.value(4);
    if (day <= dayCount) return dateOf(day);
    if (fallbackDays === 0) return undefined;
    return fallbackDays > 0 ? dateOf(dayCount).addDays(fallbackDays) : dateOf(day + fallbackDays);
  }
}

/** Week 1 and weekday 0 is the first Sunday, week -1 and weekday 0 the last. */
function weekdayOfMonth({ firstDay, dayCount }: SolarMonth, week: number, weekday: number) {
  if (week === 0) return undefined;
  if (week > 0) return firstDay.addDays(mod(weekday - firstDay.weekday, 7) + 7 * (week - 1));
  const lastDay = firstDay.addDays(dayCount - 1);
  return lastDay.addDays(7 * (week + 1) - mod(lastDay.weekday - weekday, 7));
}

/** Returns the first matching day from `date` on. The pillars match again after `count` days. */
const firstDayFrom = (date: SolarDate, daysUntil: (pillar: Ganzhi) => number, count: number) =>
  date.addDays(mod(daysUntil(dayPillar(date)), count));
