import { Lifetime } from '../app/lifetime';
import { observe } from '../app/observe';
import { EarthlyBranch, Ganzhi, HeavenlyStem } from '../calendar_core/core/cycle';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { LunarDate, type LunarMonth, LunarYear } from '../calendar_core/core/lunar_date';
import { FourPillars } from '../calendar_core/core/pillars';
import { MAX_DAY_NUMBER, MAX_YEAR, SolarDate, SolarMonth } from '../calendar_core/core/solar_date';
import { type ParsedDateTime, parseDateTime, parseUpcomingDate } from './date_parser';
import { closestTimeIndex, findSolarTimesForPillars } from './pillar_times';

export const CALENDAR_MODES = ['solar', 'lunar', 'ganZhi'] as const;
export type CalendarMode = (typeof CALENDAR_MODES)[number];

/**
 * Charts are often cast for the current time, births are rarely entered at it, and plans are in the
 * future. A day looked up in the almanac is the next one of that name.
 */
export type PickerPurpose = 'chart' | 'birth' | 'plan' | 'almanac';

/** Without 柱, since labels append 干 or 支. */
export const PILLAR_NAMES = ['年', '月', '日', '时'] as const;

/** The year wheels have two more years than the calendar. Selecting these selects the last one. */
export const YEAR_ROW_COUNT = 10001;
const DOUBLE_HOUR_SECONDS = 7200;

interface DateFields {
  year: number;
  /** Negative in a leap month of the lunar calendar. */
  month: number;
  day: number;
}

/** State of a picker whose moment is entered as a solar date, a lunar date or four pillars. */
export class DateTimePickerPanelState {
  solar!: DateFields;
  lunar!: DateFields;
  hour = 0;
  minute = 0;
  second = 0;
  pillars: readonly Ganzhi[] = [];
  /** Moments that have the four pillars, and the index of the selected one. */
  possibleTimes: LocalDateTime[] = [];
  selectedTime = 0;
  /**
   * The last moment that wasn't set by wheels. Only it has the offset of true solar time from clock
   * time.
   */
  private lastShown!: LocalDateTime;
  /** Text in the field for typing a date, until it is applied or a wheel is turned. */
  typedText = '';
  trueSolarLoading = false;
  readonly life = new Lifetime();

  constructor(
    initial: LocalDateTime,
    public mode: CalendarMode = 'solar',
    readonly purpose?: PickerPurpose,
  ) {
    observe(this);
    this.show(initial);
    if (mode === 'ganZhi') this.showPillars(this.solarMoment);
  }

  /**
   * The moment to confirm; undefined if no time matches the pillars or the date is after the last
   * year.
   */
  get moment(): LocalDateTime | undefined {
    if (this.mode === 'ganZhi') return this.possibleTimes[this.selectedTime];
    if (this.mode === 'solar') return this.solarMoment;
    const { year, month, day } = this.lunar;
    const { dayNumber } = LunarDate.of(year, month, day);
    return dayNumber > MAX_DAY_NUMBER ? undefined : this.at(SolarDate.ofDayNumber(dayNumber));
  }

  private get solarMoment() {
    const { year, month, day } = this.solar;
    return this.at(SolarDate.of(year, month, day));
  }

  /** Days of the solar month. October 1582 lacks ten. */
  get solarDays() {
    return SolarMonth.of(this.solar.year, this.solar.month).days.map(({ day }) => day);
  }

  get lunarMonths(): readonly LunarMonth[] {
    return LunarYear.of(this.lunar.year).months;
  }

  get lunarMonthIndex() {
    return this.lunarMonths.findIndex(({ signedMonth }) => signedMonth === this.lunar.month);
  }

  get lunarDayCount() {
    return this.lunarMonths[this.lunarMonthIndex].dayCount;
  }

  /** A day that the new month lacks becomes the last one before it. */
  selectSolar(change: Partial<DateFields>) {
    this.typedText = '';
    const { year, month, day } = { ...this.solar, ...change };
    this.solar = { year: Math.min(year, MAX_YEAR), month, day };
    this.solar = { ...this.solar, day: this.solarDays.findLast((existing) => existing <= day)! };
  }

  /** A leap month that the new year lacks becomes the first month. */
  selectLunar(change: Partial<DateFields>) {
    this.typedText = '';
    const { year, month, day } = { ...this.lunar, ...change };
    this.lunar = { year: Math.min(Math.max(year, 1), MAX_YEAR), month, day };
    if (this.lunarMonthIndex < 0) this.lunar = { ...this.lunar, month: 1 };
    this.lunar = { ...this.lunar, day: Math.min(day, this.lunarDayCount) };
  }

  selectTime({ hour = this.hour, minute = this.minute, second = this.second }) {
    Object.assign(this, { hour, minute, second, typedText: '' });
  }

  /** Keeps the branch if it forms a pair with the new stem, else selects the first that does. */
  selectStem(index: number, stem: number) {
    const { branch } = this.pillars[index];
    const branchIndex = branch.index % 2 === stem % 2 ? branch.index : stem % 2;
    this.selectPillar(index, Ganzhi.ofParts(HeavenlyStem.of(stem), EarthlyBranch.of(branchIndex)));
  }

  selectPillar(index: number, pillar: Ganzhi) {
    this.pillars = this.pillars.with(index, pillar);
    const [year, month, day, hour] = this.pillars;
    this.possibleTimes = findSolarTimesForPillars(new FourPillars(year, month, day, hour));
    const now = LocalDateTime.now();
    const lastPassed = this.possibleTimes.findLastIndex((time) => time.compareTo(now) <= 0);
    const isBorn = this.purpose === 'birth' && lastPassed >= 0;
    this.selectedTime = isBorn ? lastPassed : closestTimeIndex(this.possibleTimes, now);
  }

  selectPossibleTime(index: number) {
    this.selectedTime = index;
  }

  /**
   * Shows the same moment in another calendar, even if it was typed. Pillars are only converted to
   * a solar date.
   */
  changeMode(mode: CalendarMode) {
    if (mode === this.mode) return;
    if (this.isInputApplied) this.typedText = ''; // parsed again, the digits would be another day
    const unchanged = this.mode === 'ganZhi' && mode === 'lunar';
    const shown = (unchanged ? undefined : this.moment) ?? this.solarMoment;
    this.show(shown);
    if (mode === 'ganZhi') this.showPillars(shown);
    this.mode = mode;
    this.previewInput();
  }

  cycleMode() {
    this.changeMode(
      CALENDAR_MODES[(CALENDAR_MODES.indexOf(this.mode) + 1) % CALENDAR_MODES.length],
    );
  }

  setTypedText(text: string) {
    this.typedText = text;
    this.previewInput();
  }

  /** The typed moment, or the error message. */
  get parsedInput(): ParsedDateTime | string {
    return this.parse(this.typedText);
  }

  /** Parses a text, or returns the error message. Digits are parsed in the calendar shown. */
  parse(text: string): ParsedDateTime | string {
    const parser = this.purpose === 'almanac' ? parseUpcomingDate : parseDateTime;
    return parser(text, this.mode === 'lunar' ? 'lunar' : 'solar');
  }

  /**
   * Whether the wheels show the typed date. A day that only the other calendar has is meant to be
   * parsed there.
   */
  get isInputApplied() {
    return typeof this.parsedInput === 'object' && !this.parsedInput.note;
  }

  applyInput(typed: ParsedDateTime) {
    const { mode } = this;
    if (mode === 'ganZhi') this.changeMode('solar'); // adopts the hour of the pillars
    this.showParts(typed);
    this.typedText = '';
    this.changeMode(mode);
  }

  /** Moves the wheels to the typed date, so that they can be turned from there. */
  private previewInput() {
    if (this.typedText && typeof this.parsedInput === 'object') this.showParts(this.parsedInput);
  }

  /** Preserves parts of the time that weren't typed. */
  private showParts({ date, hour, minute = this.minute, second = this.second }: ParsedDateTime) {
    this.show(
      hour === undefined ? this.at(date) : LocalDateTime.ofDate(date, hour, minute, second),
    );
  }

  /** Whether the moment is in true solar time. Turning wheels doesn't change this. */
  get isSolarTime() {
    return this.mode !== 'ganZhi' && this.lastShown.isSolarTime;
  }

  /** Shows the same instant in clock time. */
  changeToClockTime() {
    if (this.moment) this.show(this.moment.clockTime);
    this.typedText = '';
  }

  setTrueSolarLoading(loading: boolean) {
    this.trueSolarLoading = loading;
  }

  applyTrueSolarTime(moment: LocalDateTime) {
    this.show(moment);
    // Selected while the position was being determined.
    if (this.mode === 'ganZhi') this.showPillars(moment);
    this.typedText = '';
    this.trueSolarLoading = false;
  }

  private show(moment: LocalDateTime) {
    this.lastShown = moment;
    const lunar = LunarDate.ofSolarDate(moment.date);
    this.solar = { year: moment.year, month: moment.month, day: moment.day };
    this.lunar = { year: lunar.year, month: lunar.month, day: lunar.day };
    Object.assign(this, { hour: moment.hour, minute: moment.minute, second: moment.second });
  }

  /**
   * The moment itself represents its double hour in the list, so that it isn't lost if nothing is
   * changed.
   */
  private showPillars(moment: LocalDateTime) {
    const pillars = FourPillars.of(moment);
    const times = findSolarTimesForPillars(pillars);
    const isOther = (time: LocalDateTime) =>
      Math.abs(time.asSolarTimeLike(moment).secondsSince(moment)) >= DOUBLE_HOUR_SECONDS;
    this.pillars = pillars.all;
    this.possibleTimes = [...times.filter(isOther), moment].sort((a, b) => a.compareTo(b));
    this.selectedTime = this.possibleTimes.indexOf(moment);
  }

  private at(date: SolarDate) {
    return LocalDateTime.ofDate(date, this.hour, this.minute, this.second).asSolarTimeLike(
      this.lastShown,
    );
  }
}
