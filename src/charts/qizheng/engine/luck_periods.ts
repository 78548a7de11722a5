import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { round } from '../../../calendar_core/core/numbers';
import { FourPillars } from '../../../calendar_core/core/pillars';
import { yearCorrectionDays } from '../../../calendar_core/ephemeris/chart_delta_t';
import { dateTimeText } from '../../../calendar_core/ephemeris/date_time_text';
import { solarTermInfoAt } from '../../../calendar_core/ephemeris/term_info';
import type { ChartSystem } from './chart_system';
import type { LifePalaceInfo } from './life_body';
import { childLimitBaseYears, decimalYearOf, lunarYearFraction } from './limits';
import type { ChartBody } from './placement';
import type { QizhengSettings } from './settings';
import type { MomentSky } from './sky';
import { palaceIndex } from './tables';

interface LuckDecade {
  readonly ganzhi: string;
  /** The year in which it begins. */
  readonly year: number;
  readonly age: number;
}

/** 大运 and 流年. */
export interface LuckPeriods {
  readonly decades: readonly LuckDecade[];
  /** Pillars of the ten years of each decade. */
  readonly yearPillars: readonly (readonly string[])[];
  /** 3年2个月5天7时 */
  readonly startText: string;
  readonly startDateText: string;
  /** 小运 before the first decade, 超出 after the last. */
  readonly currentDecade: string;
  /** 逢甲、己年清明后3天 */
  readonly handoverText: string;
  /** The handover half a year later. */
  readonly secondHandoverText: string;
}

const DECADES = Array.from({ length: 12 }, (_, index) => index);
const YEAR_DAYS = 365.2422;
const HALF_YEAR_SECONDS = 15778463;
const STEM_PAIRS = ['甲、己', '乙、庚', '丙、辛', '丁、壬', '戊、癸'];

interface LuckRequest {
  readonly birth: MomentSky;
  readonly secondMoment: LocalDateTime;
  readonly isFemale: boolean;
  readonly qiMethod: number;
}

export function computeLuckPeriods(request: LuckRequest): LuckPeriods {
  const { birth, secondMoment, isFemale, qiMethod } = request;
  const { yearPillar, monthPillar } = birth.pillars;
  const direction = yearPillar.stem.index % 2 === (isFemale ? 1 : 0) ? 1 : -1;
  const startYears = (direction === 1 ? birth.terms.nextJie : birth.terms.previousJie).days / 3;
  const startAge = startYears + lunarYearFraction(birth.lunar, 365.25);
  const decades = DECADES.map((index) => ({
    ganzhi: monthPillar.step(direction * (index + 1)).name,
    year: 10 * index + Math.floor(decimalYearOf(birth.moment) + startYears),
    age: 10 * index + Math.floor(startAge),
  }));

  const start = LocalDateTime.ofJulianDay(
    birth.ephemeris.moment.julianDay + startYears * YEAR_DAYS,
  );
  const startPillar = FourPillars.of(start).yearPillar;
  const handover = daysAfterJie(start, qiMethod);
  const elapsed = decimalYearOf(secondMoment) - decimalYearOf(birth.moment) - startYears;
  let currentDecade = '小运';
  if (elapsed >= 120) currentDecade = '超出';
  else if (elapsed > 0) currentDecade = decades[Math.floor(elapsed / 10)].ganzhi;
  return {
    decades,
    yearPillars: DECADES.map((decade) =>
      Array.from({ length: 10 }, (_, year) => startPillar.step(10 * decade + year).name),
    ),
    startText: `${formatYearsMonthsDays(startYears)}${Math.floor(fractions(startYears).hours)}时`,
    startDateText: start.secondText,
    currentDecade,
    handoverText: `逢${STEM_PAIRS[startPillar.stem.index % 5]}年${handover}`,
    secondHandoverText: `逢${daysAfterJie(start.plusSeconds(HALF_YEAR_SECONDS), qiMethod)}`,
  };
}

/** 清明后3天 */
function daysAfterJie(moment: LocalDateTime, qiMethod: number) {
  const { name, days } = solarTermInfoAt(moment, qiMethod).previousJie;
  return `${name}后${round(days)}天`;
}

function fractions(years: number) {
  const months = (years - Math.floor(years)) * 12;
  const days = (months - Math.floor(months)) * 30;
  return { months, days, hours: (days - Math.floor(days)) * 24 };
}

/** 9年3个月12天 */
function formatYearsMonthsDays(years: number) {
  const { months, days } = fractions(years);
  return `${Math.floor(years)}年${Math.floor(months)}个月${Math.floor(days)}天`;
}

/** Returns the length of the childhood limit and the time at which it ends. */
export function childLimitTexts({ settings, birth, system, life }: ChildhoodFacts) {
  const width = system.palaceWidths[palaceIndex(life.palace)];
  const years =
    childLimitBaseYears(settings, birth.bodies[0].longitude) + (10 * life.palaceDegree) / width;
  const { utDays } = birth.ephemeris.moment;
  // China's time is a third of a day ahead, and the limit is over on the following day.
  const end = utDays + 1 / 3 + yearCorrectionDays(utDays) + years * YEAR_DAYS + 1;
  return { length: formatYearsMonthsDays(years), end: dateTimeText(end) };
}

/** The parts of a chart that determine 童限. */
interface ChildhoodFacts {
  settings: QizhengSettings;
  birth: MomentSky & { readonly bodies: readonly ChartBody[] };
  system: ChartSystem;
  life: LifePalaceInfo;
}
