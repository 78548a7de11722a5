import { CalendarValue } from './calendar_value';
import { EarthlyBranch, Ganzhi } from './cycle';
import type { LocalDateTime } from './local_date_time';
import type { SolarDate } from './solar_date';
import { SolarTerm } from './solar_term';

// A time has four pillars, each one of the sixty pairs: for the year, the month, the day and the
// double hour.

/** Whether 23:00 to 23:59 belongs to the next day or to the one that the clock shows. */
export type PillarRule = 'next day' | 'same day';

/** January 7, 2000, a 甲子 day, the first of the sixty. */
const FIRST_DAY = 2451551;

/** The pillar changes at midnight. */
export const dayPillar = ({ dayNumber }: { dayNumber: number }) => Ganzhi.of(dayNumber - FIRST_DAY);

/** From 23:00 on, it is the 子 hour of the next day. */
export function hourPillar(time: LocalDateTime) {
  return Ganzhi.of(dayPillar(time.date).stem.index * 12 + Math.floor((time.hour + 1) / 2));
}

/** Months are numbered continuously; that of 立春 in the year 4 is 丙寅. */
export const monthPillarOfTerm = (term: SolarTerm) =>
  Ganzhi.of(term.year * 12 - 46 + Math.floor((term.index - 3) / 2));

/** Returns the year of a term if years begin at 立春. */
const pillarYearOfTerm = (term: SolarTerm) => (term.index < 3 ? term.year - 1 : term.year);

/** Returns the year at a time if years begin at 立春. */
export const pillarYearAt = (time: LocalDateTime) => pillarYearOfTerm(SolarTerm.inForceAt(time));

export class FourPillars extends CalendarValue {
  /**
   * Year and month change when the sun reaches their term, which is the same instant everywhere.
   * The day (by `rule`) and the hour follow the time shown: clock time, or solar time at a place
   * (真太阳时).
   */
  static of(time: LocalDateTime, rule: PillarRule = 'next day', term = SolarTerm.inForceAt(time)) {
    const day = dayPillar(time.date).step(time.hour === 23 && rule === 'next day' ? 1 : 0);
    const year = Ganzhi.ofYearNumber(pillarYearOfTerm(term));
    return new FourPillars(year, monthPillarOfTerm(term), day, hourPillar(time));
  }

  constructor(
    readonly yearPillar: Ganzhi,
    readonly monthPillar: Ganzhi,
    readonly dayPillar: Ganzhi,
    readonly hourPillar: Ganzhi,
  ) {
    super();
  }

  get all(): readonly Ganzhi[] {
    return [this.yearPillar, this.monthPillar, this.dayPillar, this.hourPillar];
  }

  /** 胎元 */
  get fetalOrigin() {
    return Ganzhi.ofParts(this.monthPillar.stem.step(1), this.monthPillar.branch.step(3));
  }

  /** 命宫 */
  get lifePalace() {
    return this.palace(27 - this.monthPillar.branch.index - this.hourPillar.branch.index);
  }

  /** 身宫 */
  get bodyPalace() {
    return this.palace(this.monthPillar.branch.index + this.hourPillar.branch.index + 11);
  }

  /** Returns the pillar that the year gives to the branch `steps` after 寅. */
  private palace(steps: number) {
    return Ganzhi.of(12 * this.yearPillar.stem.index + 2 + EarthlyBranch.of(steps).index);
  }

  /** 甲辰 丙寅 甲辰 戊辰 */
  get text() {
    return this.all.join(' ');
  }

  /** 甲辰年丙寅月甲辰日戊辰时 */
  get longText() {
    return this.all.map((pillar, i) => pillar.name + '年月日时'[i]).join('');
  }
}

/** The pillars of a civil day. All change at midnight, year and month on the day of their term. */
export class GanzhiDay extends CalendarValue {
  static of(date: SolarDate) {
    const term = SolarTerm.onDate(date);
    return new GanzhiDay(
      Ganzhi.ofYearNumber(pillarYearOfTerm(term)),
      monthPillarOfTerm(term),
      dayPillar(date),
    );
  }

  private constructor(
    readonly yearPillar: Ganzhi,
    readonly monthPillar: Ganzhi,
    readonly dayPillar: Ganzhi,
  ) {
    super();
  }

  /** 甲辰年 */
  get yearText() {
    return `${this.yearPillar.name}年`;
  }

  /** 甲辰年丙寅月 */
  get monthText() {
    return `${this.yearText}${this.monthPillar.name}月`;
  }

  /** 甲辰年丙寅月甲辰日 */
  get text() {
    return `${this.monthText}${this.dayPillar.name}日`;
  }

  /** 甲辰 丙寅 甲辰 */
  get shortText() {
    return [this.yearPillar, this.monthPillar, this.dayPillar].join(' ');
  }
}
