import { CalendarValue } from '../core/calendar_value';
import { civilOfDayNumber } from '../core/civil';
import { EarthlyBranch, Ganzhi } from '../core/cycle';
import type { LocalDateTime } from '../core/local_date_time';
import { LUNAR_DAY_NAMES } from '../core/lunar';
import { dayPillar } from '../core/pillars';
import { chineseYearDigits, lunarMonthName } from '../core/text';
import { type AlmanacLunarMonth, AlmanacLunarYear, type TermRecord } from './lunar_year';
import { AlmanacSolarDate } from './solar_date';

const SPRING_INDEX = 4; // of 立春 among the terms around a year

/** The lunar date of a moment. It tells each pillar both by calendar day and by exact moment. */
export class AlmanacLunarDate extends CalendarValue {
  private constructor(
    readonly solar: AlmanacSolarDate,
    private readonly lunarMonth: AlmanacLunarMonth,
    readonly day: number,
  ) {
    super();
  }

  static ofSolar(solar: AlmanacSolarDate) {
    const month = AlmanacLunarYear.of(solar.year).months.findLast((each) => each.firstDayNumber <= solar.dayNumber)!;
    return new AlmanacLunarDate(solar, month, solar.dayNumber - month.firstDayNumber + 1);
  }

  static ofTime(time: LocalDateTime) {
    return AlmanacLunarDate.ofSolar(AlmanacSolarDate.ofTime(time));
  }

  /** The number of a leap month is negative. */
  static of(year: number, month: number, day: number, hour = 0, minute = 0, second = 0) {
    const record = AlmanacLunarYear.of(year).month(month);
    if (!record) throw new RangeError(`wrong lunar year ${year} month ${month}`);
    if (!(day >= 1)) throw new RangeError('lunar day must bigger than 0');
    if (day > record.dayCount)
      throw new RangeError(`only ${record.dayCount} days in lunar year ${year} month ${month}`);
    const civil = civilOfDayNumber(record.firstDayNumber + day - 1);
    const solar = AlmanacSolarDate.of(civil.year, civil.month, civil.day, hour, minute, second);
    return new AlmanacLunarDate(solar, record, day);
  }

  get year() {
    return this.lunarMonth.year;
  }

  /** Negative in a leap month. */
  get month() {
    return this.lunarMonth.month;
  }

  get isLeapMonth() {
    return this.month < 0;
  }

  get monthDayCount() {
    return this.lunarMonth.dayCount;
  }

  /** The 31 solar terms from the 大雪 before the solar year to the 惊蛰 after it. */
  get terms() {
    return AlmanacLunarYear.of(this.solar.year).terms;
  }

  /** The year changes at the lunar new year. */
  get yearPillarLunar() {
    return Ganzhi.ofYearNumber(this.year);
  }

  /** The year changes on the day of 立春. */
  get yearPillarByDay() {
    return this.yearPillarSince(({ date }) => this.solar.daysSince(date) >= 0);
  }

  /** The year changes at the moment of 立春. */
  get yearPillar() {
    return this.yearPillarSince(({ moment }) => !this.solar.isBefore(moment));
  }

  /** The month changes on the day of its 节. */
  get monthPillarByDay() {
    return this.monthPillarSince(({ date }) => this.solar.daysSince(date) >= 0);
  }

  /** The month changes at the moment of its 节. */
  get monthPillar() {
    return this.monthPillarSince(({ moment }) => !this.solar.isBefore(moment));
  }

  /** The pillar of the civil day. */
  get dayPillar() {
    return dayPillar(this.solar);
  }

  /** The day begins at 23:00. */
  get dayPillarFrom23() {
    return this.dayPillar.step(this.solar.hour === 23 ? 1 : 0);
  }

  /** The 子 hour from 23:00 on belongs to the next day. */
  get hourPillar() {
    return Ganzhi.of(this.dayPillarFrom23.stem.index * 12 + EarthlyBranch.ofHour(this.solar.hour).index);
  }

  get nextDay() {
    return AlmanacLunarDate.ofSolar(this.solar.addDays(1));
  }

  /** The name of the solar term that falls on the day, or an empty text. */
  get termToday() {
    return this.termFallingToday(() => true);
  }

  /** The same for the terms that open a month of pillars. */
  get jieTermToday() {
    return this.termFallingToday((index) => index % 2 === 0);
  }

  /** The same for the terms in the middle of a month. */
  get qiTermToday() {
    return this.termFallingToday((index) => index % 2 === 1);
  }

  /** The latest term that has begun by the day. */
  get currentTerm() {
    return this.terms.findLast((term) => term.date.daysSince(this.solar) <= 0)!;
  }

  /** Month and day as the festival tables write them: 1-15, in a leap month -4-8. */
  get festivalKey() {
    return `${this.month}-${this.day}`;
  }

  /** 闰二 */
  get monthName() {
    return lunarMonthName(this.month);
  }

  /** 初一 */
  get dayName() {
    return LUNAR_DAY_NAMES[this.day - 1];
  }

  /** 二〇二三年闰二月初二 */
  get text() {
    return this.textInYear(this.year);
  }

  /** The text with the year of another era. */
  textInYear(year: number) {
    return `${chineseYearDigits(year)}年${this.monthName}月${this.dayName}`;
  }

  private termFallingToday(counts: (index: number) => boolean) {
    return this.terms.find((term, index) => counts(index) && term.date.isSameDay(this.solar))?.name ?? '';
  }

  private yearPillarSince(reached: (term: TermRecord) => boolean) {
    return Ganzhi.ofYearNumber(this.solar.year - (reached(this.terms[SPRING_INDEX]) ? 0 : 1));
  }

  private monthPillarSince(reached: (term: TermRecord) => boolean) {
    const lastTerm = this.terms.findLastIndex((term, index) => index % 2 === 0 && reached(term));
    const monthsSinceSpring = (lastTerm - SPRING_INDEX) / 2;
    return Ganzhi.of((this.solar.year - 1984) * 12 + 2 + monthsSinceSpring); // 1984 began with 丙寅
  }
}
