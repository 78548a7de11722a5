import { type Activities, ALL_UNSUITABLE } from './day_activities';
import { branches, fallsOnBranch, stems } from './day_spirits';

/**
 * Computes the activities that a double hour favors and avoids on a day, from its spirit, its
 * helpers and its obstacles (handbook, volume 7). Which activities these imply is the project's own
 * choice.
 */

const brightSpirits = ['青龙', '明堂', '金匮', '宝光', '玉堂', '司命'];

/** Hour branches of each helper, and below those with a void road (路空), by day stem. */
const helpers = [
  ['寅', '卯', '巳', '午', '巳', '午', '申', '酉', '亥', '子'], // 日禄
  ['丑未', '子申', '酉亥', '酉亥', '丑未', '子申', '丑未', '寅午', '卯巳', '卯巳'], // 天乙贵人
  ['寅', '戌', '申', '午', '辰', '寅', '戌', '申', '午', '辰'], // 喜神
  ['寅', '丑亥', '子戌', '酉', '申', '未', '午', '巳', '辰', '卯'], // 福星
  ['酉', '申', '子', '亥', '卯', '寅', '午', '巳', '丑未', '辰戌'], // 天官
];
const voidRoad = [
  '申酉',
  '午未',
  '辰巳',
  '寅卯',
  '子丑戌亥',
  '申酉',
  '午未',
  '辰巳',
  '寅卯',
  '子丑戌亥',
];

const order = '嫁娶 出行 开市 祈福 安葬 祭祀 求嗣 求财 赴任 动土 乘船 造船 开光 斋醮'.split(' ');

export function activitiesOfHour(hour: number, dayPillar: number): Activities {
  const dayStem = dayPillar % 10;
  const dayBranch = dayPillar % 12;
  const hourStem = ((dayStem % 5) * 2 + hour) % 10;
  const day = branches[dayBranch];
  const branch = branches[hour];
  /** Spirits fall on the hours of a day by the same rules as on the days of a month. */
  const falls = (name: string) => fallsOnBranch(name, day, branch);

  const bright = brightSpirits.some(falls);
  const helped =
    falls('六合') || falls('驿马') || helpers.some((places) => places[dayStem].includes(branch));
  const fivefoldClash = stems[hourStem] === stems[(dayStem + 6) % 10]; // 五不遇
  const clash = (hour - dayBranch + 12) % 12 === 6;
  if (clash || (!bright && !helped && fivefoldClash)) {
    return { favored: [], avoided: [ALL_UNSUITABLE] };
  }

  const favored = new Set(bright ? ['祈福', '嫁娶', '开市', '安葬'] : ['祭祀']);
  const avoided = new Set(bright ? [] : ['赴任', '动土']);
  if (helped) add(favored, ['祭祀', '求嗣', '求财', '出行']);
  if (hour === dayBranch) add(avoided, ['乘船', '造船']);
  if (falls('月刑') || falls('月害') || fivefoldClash) add(avoided, ['赴任', '出行']);
  if (voidRoad[dayStem].includes(branch)) add(avoided, ['祈福', '开光', '斋醮']);
  return {
    favored: order.filter((activity) => favored.has(activity) && !avoided.has(activity)),
    avoided: order.filter((activity) => avoided.has(activity)),
  };
}

function add(list: Set<string>, activities: string[]) {
  for (const activity of activities) list.add(activity);
}
