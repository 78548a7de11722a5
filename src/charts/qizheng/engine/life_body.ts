import { mod } from '../../../calendar_core/core/numbers';
import { chineseNumeral } from '../../../calendar_core/core/text';
import type { RiseSetTexts } from '../../../calendar_core/ephemeris/rise_set';
import { type ChartSystem, palacePlace } from './chart_system';
import { type QizhengSettings, THEME } from './settings';
import {
  branchIndex,
  clockOf,
  fixed2,
  MANSIONS,
  mansionLord,
  PALACES,
  type RingPlace,
  walkRing,
  widthOf,
} from './tables';

export type DayOrNight = '昼' | '夜';

/** What the steps of a chart share about the birth. */
export interface BirthFacts {
  readonly settings: QizhengSettings;
  readonly system: ChartSystem;
  /** Eight texts, stem and branch of year, month, day and hour. */
  readonly pillars: readonly string[];
  /** The clock by which the pillars go: 08:05 */
  readonly clock: string;
  readonly riseSet: RiseSetTexts;
  /** True solar time: 08:05 */
  readonly solarClock: string;
  /** Degrees of the eleven bodies. */
  readonly base: readonly number[];
}

/** 命度, the point of life. */
export interface LifePalaceInfo {
  readonly mansion: string;
  readonly mansionDegree: number;
  /** 度主, the lord of the mansion. */
  readonly lord: string;
  /** Degrees at which the turning heaven plate stands. */
  readonly position: number;
  readonly palace: string;
  readonly palaceDegree: number;
  readonly heavenPalace: string;
  readonly heavenPalaceDegree: number;
}

/** 身度, the point of the body. */
export interface BodyPalaceInfo {
  readonly dayOrNight: DayOrNight;
  readonly mansion: string;
  readonly mansionDegree: number;
  readonly lord: string;
  readonly position: number;
  readonly palace: string;
  readonly palaceDegree: number;
  /** Of the Moon in her own palace. */
  readonly moonDegree: number;
}

const NOT_FIXED = 12;
const [SUNRISE, SUNSET, MOONRISE] = [0, 1, 2];

/** The branch of the full hour; not whole, 6 o’clock is the middle of 卯: 3.5. */
function branchOfClock(text: string, whole = true) {
  const hour = ((clockOf(text).hour + 1) / 2) % 12;
  return whole ? Math.floor(hour) : hour;
}

export function dayOrNightOfBirth({ settings, pillars, riseSet, solarClock }: Omit<BirthFacts, 'system' | 'base'>) {
  const hour = branchIndex(pillars[7]);
  const [sunrise, sunset] = riseSet.apparent;
  const isDay = [
    () => isDayByRiseSet(riseSet, solarClock),
    () => branchOfClock(sunset, false) > hour && branchOfClock(sunrise, false) <= hour,
    () => hour >= 2 && hour <= 7,
  ][settings.dayNightRule]();
  return isDay ? '昼' : '夜';
}

export function isDayByRiseSet({ apparent: [sunrise, sunset] }: RiseSetTexts, solarClock: string) {
  return solarClock > sunrise.slice(-8) && solarClock < sunset.slice(-8);
}

/** 天盘时分转动: the plate turns with the minutes, in one theme only. */
export const turnsByMinutes = ({ theme, heavenPlateRotation }: QizhengSettings) =>
  theme === THEME.renDun && heavenPlateRotation === 1;

/** Where the heaven plate stands among the mansions when it turns by the minutes. */
export function turnedPlate({ base: [sun], clock }: BirthFacts, { e, f, k }: ChartSystem) {
  const { hour, minute } = clockOf(clock);
  return sun + e + f + k + 240 + (mod(sun + e + k, 360) % 30) + mod((hour + minute / 60 + 1) * 15, 360);
}

export function computeLifePalace(birth: BirthFacts, ascendant: number): LifePalaceInfo {
  const { settings, system, base } = birth;
  const { e, f, k, palaceWidths: widths } = system;
  const method = settings.lifePalaceMethod;
  const sun = palacePlace(system, base[0]);
  const rising = palacePlace(system, ascendant);
  const start = method >= 2 ? rising.index : sun.index;
  const degree = method === 2 ? rising.degree : sun.degree;
  const steps = stepsToLife(birth, start);

  const palace = (start + steps) % 12;
  const palaceDegree = (degree / widths[start]) * widths[palace];
  let fromSun = steps === 0 ? 0 : palaceDegree - degree + widthOf(widths, start, steps);
  if (method === 3) fromSun = widthOf(widths, sun.index, mod(rising.index - sun.index, 12));
  const among = turnsByMinutes(settings)
    ? turnedPlate(birth, system)
    : (method === 2 ? ascendant : base[0] + fromSun) + e + f + k;

  const position = mod(mod(among, 360) - f + k, 360);
  const heaven: RingPlace = turnsByMinutes(settings)
    ? { index: Math.floor(position / 30), degree: position % 30 }
    : { index: palace, degree: palaceDegree };
  return {
    ...mansionAt(system, among),
    position,
    palace: PALACES[palace],
    palaceDegree,
    heavenPalace: PALACES[heaven.index],
    heavenPalaceDegree: heaven.degree,
  };
}

/** Palaces from the start, counted with the longitudes, to the palace of life. */
function stepsToLife({ settings, pillars, riseSet }: BirthFacts, start: number) {
  const hour = branchIndex(pillars[7]);
  const method = settings.lifePalaceMethod;
  let steps = method >= 2 ? 0 : hour - (method === 1 ? 3 : branchOfClock(riseSet.apparent[SUNRISE]));
  if (settings.theme === THEME.dateSelection) steps = hour - (settings.dateSelectionLifeMethod === 1 ? 9 : 3);
  if (settings.fixedLifePalace !== NOT_FIXED && method < 2) steps = settings.fixedLifePalace - start;
  return mod(steps, 12);
}

export function computeBodyPalace(birth: BirthFacts): BodyPalaceInfo {
  const { settings, system, pillars, riseSet, base } = birth;
  const { e, f, k, palaceWidths: widths } = system;
  const moon = palacePlace(system, base[1]);
  const hour = branchIndex(pillars[7]);
  const goal = [hour, 9, branchOfClock(riseSet.apparent[MOONRISE]), branchOfClock(riseSet.apparent[SUNSET])][
    settings.bodyPalaceMethod
  ];
  const steps = mod(goal - hour, 12);

  const palace = (moon.index + steps) % 12;
  const palaceDegree = (moon.degree / widths[moon.index]) * widths[palace];
  const fromMoon = steps === 0 ? 0 : palaceDegree - moon.degree + widthOf(widths, moon.index, steps);
  const among = base[1] + e + f + k + fromMoon;
  const position = mod(mod(among, 360) - f + k, 360);
  return {
    ...mansionAt(system, among),
    dayOrNight: dayOrNightOfBirth(birth),
    position,
    palace: PALACES[turnsByMinutes(settings) ? Math.floor(position / 30) : palace],
    palaceDegree,
    moonDegree: moon.degree,
  };
}

/** `position` counts from the start of 壁. */
function mansionAt({ mansionWidths }: ChartSystem, position: number) {
  const place = walkRing(mansionWidths, position);
  const mansion = MANSIONS[place.index];
  return { mansion, mansionDegree: place.degree, lord: mansionLord(mansion) };
}

/** 三度, 十二度, 二十五 */
export const degreeNumeralText = (degree: number) => chineseNumeral(degree) + (degree < 20 ? '度' : '');

export const lifePalaceMap = (life: LifePalaceInfo) => ({
  mdx: life.mansion,
  mds: Math.round(life.mansionDegree),
  mdxs: fixed2(life.mansionDegree),
  mdcs: degreeNumeralText(Math.round(life.mansionDegree)),
  dwx: life.lord,
  mdds: life.position,
  mgm: life.palace,
  mgs: branchIndex(life.palace),
  mgds: fixed2(life.palaceDegree),
  tmgm: life.heavenPalace,
  tmgs: branchIndex(life.heavenPalace),
  tmgds: fixed2(life.heavenPalaceDegree),
});

export const bodyPalaceMap = (body: BodyPalaceInfo) => ({
  zhouye: body.dayOrNight,
  sdx: body.mansion,
  sdcs: degreeNumeralText(Math.round(body.mansionDegree)),
  sds: fixed2(body.mansionDegree),
  dwx: body.lord,
  sdds: body.position,
  sgm: body.palace,
  sgd: fixed2(body.palaceDegree),
  sgds: body.moonDegree,
});
