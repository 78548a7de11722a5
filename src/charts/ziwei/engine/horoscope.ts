import { AlmanacLunarDate } from '../../../calendar_core/almanac/lunar_date';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { needMoment } from '../../common/rules/request_checks';
import { defaultZiweiConfig, needZiweiConfig, type ZiweiEngineConfig } from './config';
import { horoscopeStarsOf } from './flow_stars';
import type { Astrolabe, FlowScope, Horoscope, HoroscopeItem, Palace, PillarTexts } from './model';
import { earthlyBranchFromText, heavenlyStemFromText, type PalaceName } from './names';
import { fixIndex, palaceIndexOfBranch, palaceNamesFrom, palaceOf } from './palaces';
import { chineseDateOf, ziweiTimeIndex } from './pillars';
import { mutagenStarsOfStem } from './star_tables';

/** Before the first decade each year of life has a palace of its own. */
const CHILDHOOD_PALACES: readonly PalaceName[] = [
  ...(['soulPalace', 'wealthPalace', 'healthPalace', 'spousePalace', 'spiritPalace', 'careerPalace'] as const),
];

type Position = Pick<HoroscopeItem, 'index' | 'heavenlyStem' | 'earthlyBranch'>;

const NOWHERE: Position = { index: -1, heavenlyStem: 'jiaHeavenly', earthlyBranch: 'ziEarthly' };

/** Where the periods of a life stand at a moment: decade, 小限, year, month, day and hour. */
export function astrolabeHoroscopeAt(
  astrolabe: Astrolabe,
  time: LocalDateTime,
  config: ZiweiEngineConfig = defaultZiweiConfig,
): Horoscope {
  const { horoscopeDivide } = needZiweiConfig(config);
  const target = AlmanacLunarDate.ofTime(needMoment(time, 'time'));
  const birth = AlmanacLunarDate.ofTime(LocalDateTime.parse(astrolabe.solarDate));
  const pillars = chineseDateOf(time.date, ziweiTimeIndex(time.hour), horoscopeDivide, horoscopeDivide);
  const age = nominalAge(birth, target, config);

  const flow = (scope: FlowScope, index: number, pillar: PillarTexts) =>
    itemOf(scope, { index, ...keysOf(pillar) }, scope, config);
  const yearly = flow('yearly', branchIndex(pillars.yearly), pillars.yearly);
  const birthHour = branchIndex(astrolabe.rawDates.hourly) + 2;
  const monthIndex = yearly.index - monthsOf(birth) + birthHour + monthsOf(target);
  const monthly = flow('monthly', fixIndex(monthIndex), pillars.monthly);
  const daily = flow('daily', fixIndex(monthly.index + target.day - 1), pillars.daily);
  const hourly = flow('hourly', fixIndex(daily.index + branchIndex(pillars.hourly) + 2), pillars.hourly);

  const agePalace = astrolabe.palaces.find(({ ages }) => ages.includes(age));
  return {
    lunarDate: target.text,
    solarDate: `${time.year}-${time.month}-${time.day}`,
    decadal: decadalItem(astrolabe, age, config),
    age: {
      ...itemOf('turn', agePalace ?? NOWHERE, null, config),
      mutagen: yearly.mutagen,
      nominalAge: age,
    },
    yearly,
    monthly,
    daily,
    hourly,
  };
}

function itemOf(
  name: HoroscopeItem['name'],
  { index, heavenlyStem, earthlyBranch }: Position,
  starScope: FlowScope | null,
  config: ZiweiEngineConfig,
): HoroscopeItem {
  return {
    index,
    name,
    heavenlyStem,
    earthlyBranch,
    palaceNames: palaceNamesFrom(index),
    mutagen: mutagenStarsOfStem(heavenlyStem, config),
    stars: starScope && horoscopeStarsOf(heavenlyStem, earthlyBranch, starScope),
  };
}

function decadalItem(astrolabe: Astrolabe, age: number, config: ZiweiEngineConfig) {
  const palace = astrolabe.palaces.find(({ decadal: { range } }) => range[0] <= age && age <= range[1]);
  if (palace) return itemOf('decadal', palace, 'decadal', config);
  const childhood = childhoodPalace(astrolabe, age);
  if (childhood) return itemOf('childhood', childhood, 'decadal', config);
  return itemOf('decadal', NOWHERE, 'decadal', config);
}

/** The palace of 童限 at a nominal age, 1 to 6. */
export function childhoodPalace(astrolabe: Astrolabe, age: number): Palace | undefined {
  const name = CHILDHOOD_PALACES[age - 1];
  return name && palaceOf(astrolabe, name);
}

/** 虚岁: 1 in the lunar year of birth. */
function nominalAge(birth: AlmanacLunarDate, target: AlmanacLunarDate, { ageDivide }: ZiweiEngineConfig) {
  const years = target.year - birth.year;
  if (ageDivide === 'normal') return years + 1;
  const months = Math.abs(target.month) - Math.abs(birth.month);
  const isPast = months > 0 || (years === 0 && months === 0 && target.day > birth.day);
  return years + (isPast ? 1 : 0);
}

/** The number of the lunar month; the second half of a leap month counts as the next one. */
const monthsOf = ({ month, day }: AlmanacLunarDate) => Math.abs(month) + (month < 0 && day > 15 ? 1 : 0);

const keysOf = ([stem, branch]: PillarTexts) => ({
  heavenlyStem: heavenlyStemFromText(stem),
  earthlyBranch: earthlyBranchFromText(branch),
});

const branchIndex = ([, branch]: PillarTexts) => palaceIndexOfBranch(earthlyBranchFromText(branch));
