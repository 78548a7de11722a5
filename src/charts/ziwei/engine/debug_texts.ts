import type { Horoscope, HoroscopeItem } from './horoscope';
import type { Astrolabe, ChineseDate, Decadal, Palace, Star } from './model';
import { translateKey } from './names';

// Formats a chart and its parts for diagnostic output during work on the engine. No page shows
// these texts.

const textOf = (key?: string | null) => (key ? translateKey(key) : 'null');
const listOf = (items: readonly unknown[]) => `[${items.join(', ')}]`;
const fieldsOf = (fields: Record<string, string | number>) =>
  Object.entries(fields)
    .map(([label, value]) => `${label}: ${value}`)
    .join(', ');

const starText = ({ name, type, brightness, scope, mutagen }: Star) =>
  `{${fieldsOf({
    name: textOf(name),
    type: textOf(type),
    brightness: textOf(brightness),
    scope: textOf(scope),
    mutagen: textOf(mutagen),
  })}}`;

const decadalText = ({ range, heavenlyStem, earthlyBranch }: Decadal) =>
  `range ${listOf(range)}, heavenlyStem = ${textOf(heavenlyStem)}, earthlyBranch ${textOf(earthlyBranch)}`;

export function palaceText({
  index,
  name,
  decadal,
  ages,
  majorStars,
  minorStars,
  adjectiveStars,
}: Palace) {
  const stars = [majorStars, minorStars, adjectiveStars].map((group) =>
    listOf(group.map((star) => star.name)),
  );
  return [
    `index = ${index}, palace name = ${textOf(name)}, decadals ${decadalText(decadal)}`,
    `ages ${listOf(ages)}, star names ${stars.join(', ')}`,
  ].join(', ');
}

/** 甲辰 丙寅 甲辰 庚午 */
const chineseDateText = ({ yearly, monthly, daily, hourly }: ChineseDate) =>
  [yearly, monthly, daily, hourly].map((pillar) => pillar.join('')).join(' ');

export const astrolabeText = (chart: Astrolabe) =>
  fieldsOf({
    gender: chart.gender,
    solarDate: chart.solarDate,
    lunarDate: chart.lunarDate,
    chineseDate: chart.chineseDate,
    rawDates: chineseDateText(chart.rawDates),
    time: chart.time,
    timeRange: chart.timeRange,
    sign: chart.sign,
    zodiac: chart.zodiac,
    earthlyBranchOfBodyPalace: textOf(chart.earthlyBranchOfBodyPalace),
    earthlyBranchOfSoulPalace: textOf(chart.earthlyBranchOfSoulPalace),
    soul: chart.soul,
    body: chart.body,
    fiveElementsClass: chart.fiveElementsClass,
    palaces: listOf(chart.palaces.map(palaceText)),
  });

export const horoscopeItemText = (item: HoroscopeItem) =>
  `HoroscopeItem { ${fieldsOf({
    index: item.index,
    name: item.name,
    heavenlyStem: textOf(item.heavenlyStem),
    earthlyBranch: textOf(item.earthlyBranch),
    palaceNames: listOf(item.palaceNames.map(textOf)),
    mutagen: listOf(item.mutagen.map(textOf)),
    stars: item.stars ? listOf(item.stars.map((stars) => listOf(stars.map(starText)))) : 'null',
  })} }`;

export function horoscopeText({ lunarDate, solarDate, ...items }: Horoscope) {
  const texts = Object.entries(items).map(([name, item]) => [name, horoscopeItemText(item)]);
  return `Horoscope { ${fieldsOf({ lunarDate, solarDate, ...Object.fromEntries(texts) })} }`;
}
