import type { Ganzhi, Gender } from './cycle';
import { LocalDateTime } from './local_date_time';
import { FourPillars } from './pillars';
import { SolarMonth } from './solar_date';
import { SolarTerm } from './solar_term';

/** The time from birth to the first luck period. */
export interface LuckOffset {
  years: number;
  months: number;
  days: number;
  hours: number;
  minutes: number;
}

/** 起运: when the ten-year luck periods begin, and their direction through the sixty pairs. */
export class LuckStart {
  static of(birth: LocalDateTime, gender: Gender, pillars = FourPillars.of(birth)) {
    const forward = (pillars.yearPillar.stem.yinYang === '阳') === (gender === '男');
    const term = jieInForceAt(birth).step(forward ? 2 : 0);
    return new LuckStart(
      birth.clockTime,
      pillars,
      forward,
      offsetOf(Math.abs(birth.secondsSince(term.time))),
    );
  }

  readonly start: LocalDateTime;

  private constructor(
    readonly birth: LocalDateTime,
    readonly pillars: FourPillars,
    readonly forward: boolean,
    readonly offset: LuckOffset,
  ) {
    this.start = addOffset(birth, offset);
  }

  get birthYear() {
    return this.birth.year;
  }

  get startYear() {
    return this.start.year;
  }

  /** Counts the year of birth as 1. */
  get startAge() {
    return this.startYear - this.birthYear + 1;
  }

  /** 大运; the first has index 0. */
  decade(index: number): LuckDecade {
    return {
      pillar: this.pillars.monthPillar.step(this.forward ? index + 1 : -index - 1),
      startAge: this.startAge + 10 * index,
      startYear: this.startYear + 10 * index,
    };
  }

  /** 小运 of a year of life. */
  smallLuck(age: number) {
    return this.pillars.hourPillar.step(this.forward ? age : -age);
  }
}

export interface LuckDecade {
  pillar: Ganzhi;
  startAge: number;
  startYear: number;
}

/** Returns the latest 节 at a time, which determines the month pillar. */
export function jieInForceAt(time: LocalDateTime) {
  const term = SolarTerm.inForceAt(time);
  return term.isJie ? term : term.step(-1);
}

/**
 * Three days to the term count as a year, six hours as a month, twelve minutes as a day, a second
 * as two minutes.
 */
function offsetOf(seconds: number): LuckOffset {
  return {
    years: Math.floor(seconds / 259200),
    months: Math.floor((seconds % 259200) / 21600),
    days: Math.floor((seconds % 21600) / 720),
    hours: Math.floor((seconds % 720) / 30),
    minutes: (seconds % 30) * 2,
  };
}

/** Adds years and months first, so that a day past the end of its month overflows into the next. */
function addOffset(birth: LocalDateTime, { years, months, days, hours, minutes }: LuckOffset) {
  const month = SolarMonth.of(birth.year + years, birth.month).step(months);
  const firstDay = LocalDateTime.ofDate(month.firstDay, birth.hour, birth.minute, birth.second);
  return firstDay.plusDays(birth.day - 1 + days).plusMinutes(hours * 60 + minutes);
}
