import { mod, round, twoDigits } from './numbers';
import { SolarDate, validateSolarTime } from './solar_date';

const DAY_SECONDS = 86400;
const CHINA_OFFSET_SECONDS = 8 * 3600;
const UNIX_EPOCH_DAY_NUMBER = 2440588;
const TEXT_FORM =
  /^(\d{1,4})-(\d\d?)-(\d\d?)(?:[ T](\d\d?)(?::(\d\d?)(?::(\d\d?)(?:[.,](\d+))?)?)?(?: ?(Z)| ?([+-])(\d\d):?(\d\d)?)?)?$/i;

/**
 * A date and time to the microsecond, shown by a clock in China (UTC+8) or, as solar time, by the
 * sun at some place. A solar time includes its lead over the clock, so that comparisons use
 * instants. `Date` is unsuitable: it skips clock times at the start of daylight saving time and has
 * no 1500-02-29.
 */
export class LocalDateTime {
  private constructor(
    readonly date: SolarDate,
    readonly hour: number,
    readonly minute: number,
    readonly second: number,
    readonly microsecond: number,
    /** Seconds by which the sun is ahead of the clock; 0 for clock times. */
    private readonly solarLead = 0,
  ) {}

  static of(
    year: number,
    month: number,
    day: number,
    hour = 0,
    minute = 0,
    second = 0,
    microsecond = 0,
  ) {
    validateSolarTime(hour, minute, second);
    return new LocalDateTime(SolarDate.of(year, month, day), hour, minute, second, microsecond);
  }

  static ofDate(date: SolarDate, hour = 0, minute = 0, second = 0) {
    validateSolarTime(hour, minute, second);
    return new LocalDateTime(date, hour, minute, second, 0);
  }

  /** Returns the current time in China. */
  static now() {
    return LocalDateTime.ofInstant(Date.now());
  }

  /** Returns the current time without seconds, as births are recorded. */
  static thisMinute() {
    const { date, hour, minute } = LocalDateTime.now();
    return LocalDateTime.ofDate(date, hour, minute);
  }

  /** Returns the current time on the device, whose date is the user's today. */
  static nowOnDevice() {
    const now = new Date();
    return LocalDateTime.ofInstant(
      now.getTime() - (now.getTimezoneOffset() + CHINA_OFFSET_SECONDS / 60) * 60_000,
    );
  }

  /** Converts a Unix timestamp in milliseconds to clock time in China. */
  static ofInstant(milliseconds: number) {
    const seconds = Math.floor(milliseconds / 1000);
    return LocalDateTime.atSecond(
      UNIX_EPOCH_DAY_NUMBER,
      seconds + CHINA_OFFSET_SECONDS,
      mod(Math.floor(milliseconds), 1000) * 1000,
    );
  }

  /** Converts a Julian day to clock time, rounded to the second. */
  static ofJulianDay(julianDay: number) {
    const dayNumber = Math.floor(julianDay + 0.5);
    return LocalDateTime.atSecond(dayNumber, round((julianDay + 0.5 - dayNumber) * DAY_SECONDS), 0);
  }

  /**
   * Parses a date or date-time in ISO 8601 ("2024-05-01", "2024-05-01 13:45",
   * "2024-05-01T13:45:30.000").
   */
  static parse(text: string) {
    const match = TEXT_FORM.exec(text.trim());
    if (!match) throw new RangeError(`illegal date-time: ${text}`);
    const [year, month, day, hour = 0, minute = 0, second = 0] = match
      .slice(1, 7)
      .map((part) => Number(part ?? 0));
    const microsecond = Number((match[7] ?? '').slice(0, 6).padEnd(6, '0'));
    const time = LocalDateTime.of(year, month, day, hour, minute, second, microsecond);
    const [utc, sign, offsetHours, offsetMinutes] = match.slice(8);
    if (!utc && !sign) return time;
    const offset =
      (Number(offsetHours ?? 0) * 60 + Number(offsetMinutes ?? 0)) * (sign === '-' ? -60 : 60);
    return time.plusSeconds(CHINA_OFFSET_SECONDS - offset);
  }

  static tryParse(text: string) {
    try {
      return LocalDateTime.parse(text);
    } catch {
      return undefined;
    }
  }

  /** Returns the time `seconds` after midnight; if negative or beyond a day, on another date. */
  private static atSecond(dayNumber: number, seconds: number, microsecond: number, solarLead = 0) {
    const date = SolarDate.ofDayNumber(dayNumber + Math.floor(seconds / DAY_SECONDS));
    const rest = mod(seconds, DAY_SECONDS);
    const minutes = Math.floor(rest / 60);
    return new LocalDateTime(
      date,
      Math.floor(minutes / 60),
      minutes % 60,
      rest % 60,
      microsecond,
      solarLead,
    );
  }

  /** Returns this time as the solar time of the instant at which the clock showed `clock`. */
  asSolarTimeAt(clock: LocalDateTime) {
    const { date, hour, minute, second, microsecond, solarLead } = this;
    return new LocalDateTime(
      date,
      hour,
      minute,
      second,
      microsecond,
      solarLead + this.secondsSince(clock),
    );
  }

  /** Returns this time as solar time, with the same lead over the clock as another time. */
  asSolarTimeLike({ solarLead }: LocalDateTime) {
    const { date, hour, minute, second, microsecond } = this;
    return new LocalDateTime(date, hour, minute, second, microsecond, solarLead);
  }

  get isSolarTime() {
    return this.solarLead !== 0;
  }

  /** The clock time of the same instant. */
  get clockTime() {
    return LocalDateTime.atSecond(
      this.date.dayNumber,
      this.secondOfDay - this.solarLead,
      this.microsecond,
    );
  }

  get year() {
    return this.date.year;
  }

  get month() {
    return this.date.month;
  }

  get day() {
    return this.date.day;
  }

  get secondOfDay() {
    return this.hour * 3600 + this.minute * 60 + this.second;
  }

  /** The Julian day of the instant in clock time. */
  get julianDay() {
    return (
      this.date.julianDay +
      (this.secondOfDay - this.solarLead + this.microsecond / 1e6) / DAY_SECONDS
    );
  }

  /** Unix timestamp in milliseconds. */
  get instant() {
    const days = this.date.dayNumber - UNIX_EPOCH_DAY_NUMBER;
    const seconds = days * DAY_SECONDS + this.secondOfDay - this.solarLead - CHINA_OFFSET_SECONDS;
    return seconds * 1000 + Math.floor(this.microsecond / 1000);
  }

  plusSeconds(seconds: number) {
    return LocalDateTime.atSecond(
      this.date.dayNumber,
      this.secondOfDay + seconds,
      this.microsecond,
      this.solarLead,
    );
  }

  plusMinutes(minutes: number) {
    return this.plusSeconds(minutes * 60);
  }

  plusDays(days: number) {
    return this.onDate(this.date.addDays(days));
  }

  onDate(date: SolarDate) {
    return new LocalDateTime(
      date,
      this.hour,
      this.minute,
      this.second,
      this.microsecond,
      this.solarLead,
    );
  }

  /** In whole seconds, positive if this time is later. */
  secondsSince(other: LocalDateTime) {
    const days = this.date.daysSince(other.date);
    return (
      days * DAY_SECONDS + this.secondOfDay - this.solarLead - (other.secondOfDay - other.solarLead)
    );
  }

  /** Negative if this time is earlier, 0 if both are the same. */
  compareTo(other: LocalDateTime) {
    return this.secondsSince(other) || this.microsecond - other.microsecond;
  }

  isBefore(other: LocalDateTime) {
    return this.compareTo(other) < 0;
  }

  isAfter(other: LocalDateTime) {
    return this.compareTo(other) > 0;
  }

  equals(other: unknown) {
    return (
      other instanceof LocalDateTime &&
      this.compareTo(other) === 0 &&
      this.solarLead === other.solarLead
    );
  }

  /** 2024-02-10 */
  get dateText() {
    return `${this.year}-${twoDigits(this.month)}-${twoDigits(this.day)}`;
  }

  /** 08:05:00 */
  get timeText() {
    return `${twoDigits(this.hour)}:${twoDigits(this.minute)}:${twoDigits(this.second)}`;
  }

  /** 08:05 */
  get clockText() {
    return this.timeText.slice(0, 5);
  }

  /** 2024年02月10日 */
  get longDateText() {
    const [year, month, day] = this.dateText.split('-');
    return `${year}年${month}月${day}日`;
  }

  /** 2024-02-10 08:05 */
  get minuteText() {
    return `${this.dateText} ${this.clockText}`;
  }

  /** 2024-02-10 08:05:00 */
  get secondText() {
    return `${this.dateText} ${this.timeText}`;
  }

  /** 2024年2月10日 08:05:00 */
  get text() {
    return `${this.date.text} ${this.timeText}`;
  }

  /**
   * The format of stored records: 2024-02-10T08:05:00.000, with six decimals if the microseconds
   * need them. It contains the time shown: store a solar time together with its `clockTime`.
   */
  toIso() {
    const fraction = String(this.microsecond).padStart(6, '0');
    return `${this.dateText.padStart(10, '0')}T${this.timeText}.${this.microsecond % 1000 ? fraction : fraction.slice(0, 3)}`;
  }

  toJSON() {
    return this.toIso();
  }

  /** 2024-02-10 08:05, with seconds unless they are 0. */
  toString() {
    return this.second ? this.secondText : this.minuteText;
  }
}
