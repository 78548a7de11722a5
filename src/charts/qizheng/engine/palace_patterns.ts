import { mod } from '../../../calendar_core/core/numbers';
import { LIFE_PALACES, type PatternFacts, type PatternRequest } from './pattern_facts';
import { branchAt, branchIndex, branchLord, fixed2, MANSIONS, mansionLord } from './tables';

const GOOD_PALACES = ['命宫', '财帛', '田宅', '官禄', '福德', '夫妻', '男女'];
/** The palaces whose lords are judged, with their short names; each two are also judged together. */
const LORD_PALACES = [
  ['财帛', '财'],
  ['田宅', '田'],
  ['官禄', '官'],
  ['福德', '福'],
  ['夫妻', '夫'],
  ['男女', '嗣'],
];
const LORD_PAIRS = [LORD_PALACES.slice(0, 2), LORD_PALACES.slice(2, 4), LORD_PALACES.slice(4)];

const GOOD_IN_TRINE = ['紫微', '禄勋', '驿马', '岁驾', '岁殿', '斗杓', '唐符', '国印', '天贵', '玉贵'];
const BAD_IN_TRINE = [
  ...['羊刃', '天雄', '的杀', '劫杀', '飞廉', '剑锋', '大耗', '天耗', '地耗', '死符', '病符'],
  ...['孤辰', '寡宿', '三刑', '六害'],
];
const BAD_SEATS = ['飞廉', '剑锋', '大耗', '天耗', '地耗', '死符', '病符', '的杀', '劫杀', '天雄'];
const GOOD_SEATS = ['卦气', '禄勋', '斗杓', '长生', '帝旺', '岁驾', '国印'];

const OPPOSITIONS = [
  ...['土金对生', '水木对生', '金水对生', '木火对生', '火土对生'],
  ...['火水对克', '金火对克', '木金对克', '水土对克', '土木对克'],
];

/** Branches where a body is at home, where it is lost, and the lord of the mansions where it is lost. */
const SEATS: Readonly<Record<string, readonly [home: string, lost: string, lostMansion: string]>> = {
  日: ['午', '未', '月'],
  月: ['未', '午', '日'],
  水: ['巳申', '子丑', '土'],
  金: ['辰酉', '卯戌', '火'],
  火: ['卯戌', '巳申', '水'],
  木: ['寅亥', '辰酉', '金'],
  土: ['子丑', '寅亥', '木'],
};

/** Palace, shensha that stand in it together, and the name of the pattern. */
const BAD_COMPANY = [
  ['福德', '羊刃', '福宫坐刃'],
  ['夫妻', '羊刃', '刃临妻位'],
  ['男女', '羊刃', '刃临儿位'],
  ['官禄', '天雄', '雄破禄宫'],
  ['夫妻', '地雌', '地雌战室'],
  ['男女', '天狗', '天狗临儿'],
  ['命宫', '羊刃 的杀', '的刃守命'],
  ['命宫', '羊刃 天雄', '刃雄守命'],
  ['命宫', '的杀 劫杀', '的劫守命'],
  ['福德', '的杀 羊刃', '的刃居福'],
  ['夫妻', '的杀 羊刃', '的刃妻位'],
  ['夫妻', '天雄 空亡', '空雄妻位'],
  ['夫妻', '孤辰 劫杀', '孤劫临妻'],
  ['男女', '寡宿 天狗', '狗寡儿宫'],
];
const JOINED_LORDS = [
  ['命宫', '福官守命'],
  ['福德', '福官居福'],
  ['夫妻', '福官守妻'],
  ['财帛', '福官临财'],
  ['田宅', '福官临田'],
  ['官禄', '福官居官'],
  ['男女', '福官守儿'],
];

/** The patterns of palaces, their lords and their shensha, added to the two lists. */
export function judgePalaces(
  { life, places, system, margin, shensha }: PatternRequest,
  { branches, mansions }: PatternFacts,
  good: string[],
  bad: string[],
) {
  const indexOf = (point: string) => branchIndex(branches[point]);
  const palaceAt = (branch: string) => LIFE_PALACES[mod(branchIndex(branch) - indexOf('命'), 12)];
  const namesAt = (point: string) => shensha[indexOf(point)];
  const holds = (point: string, names: string) => names.split(' ').every((name) => namesAt(point).includes(name));
  const enclosed = (words: string, branch: string) => {
    const palace = palaceAt(branch);
    (GOOD_PALACES.includes(palace) ? good : bad).push(`${words}${palace[0]}宫`);
  };

  const apart = mod(indexOf('月') - indexOf('日'), 12);
  if (apart === 4 || apart === 8) {
    const trine = branchAt(indexOf('日') - apart);
    enclosed('日月拱', trine);
    for (const name of shensha[branchIndex(trine)]) {
      if (GOOD_IN_TRINE.includes(name)) good.push(`日月拱${name}`);
      else if (BAD_IN_TRINE.includes(name)) bad.push(`日月拱${name}`);
    }
  }
  if (apart === 2 || apart === 10) enclosed('日月夹', branchAt(indexOf('日') + (apart === 2 ? 1 : -1)));

  bad.push(...OPPOSITIONS.filter(([one, other]) => mod(indexOf(one) - indexOf(other), 12) === 6));
  judgeLords(branches, mansions, good, bad);

  const blades = ['命', '身'].map((point) => holds(point, '羊刃'));
  if (blades[0]) bad.push('命坐刃乡');
  if (blades[1]) bad.push('身坐刃乡');
  if (blades[0] && blades[1]) bad.push('身命坐刃');
  const seated = (names: readonly string[], list: string[]) => {
    for (const name of names) for (const point of ['命', '身']) if (holds(point, name)) list.push(`${point}临${name}`);
  };
  seated(BAD_SEATS, bad);
  if (holds('身', '禄勋 卦气')) good.push('身坐卦禄');
  if (holds('命', '斗杓 帝旺')) good.push('斗旺坐命');
  if (holds('命', '临官') && (holds('命', '天贵') || holds('命', '玉贵'))) good.push('命临官贵');
  seated(GOOD_SEATS, good);

  const lordOfLife = palaceAt(branches.命宫主);
  (GOOD_PALACES.includes(lordOfLife) ? good : bad).push(`命入${lordOfLife}`);
  const bodyPalace = palaceAt(branches.身);
  if (bodyPalace === '兄弟') good.push('身居闲极');
  else if (bodyPalace !== '命宫') (GOOD_PALACES.includes(bodyPalace) ? good : bad).push(`身居${bodyPalace}`);
  for (const [palace, short] of LORD_PALACES) {
    const seat = palaceAt(branches[`${palace}主`]);
    if (GOOD_PALACES.includes(seat)) good.push(`${short}守${seat}`);
    else bad.push(`${short}入${seat}`);
  }

  if (holds('官禄', '斗杓')) good.push('斗杓指禄');
  if (branches.官禄主 === branches.福德主) {
    const joined = JOINED_LORDS.filter(([palace]) => branches[palace] === branches.官禄主);
    good.push('福官会聚', ...joined.map(([, name]) => name));
  }
  bad.push(...BAD_COMPANY.filter(([palace, names]) => holds(palace, names)).map(([, , name]) => name));
  if (branches.计 === branches.男女 && holds('男女', '羊刃')) bad.push('计刃儿位');

  const onBoundary = (mansion: string, mansionDegree: number, palaceDegree: number) =>
    palaceDegree > 30 - margin ||
    palaceDegree < margin ||
    mansionDegree > system.mansionWidths[MANSIONS.indexOf(mansion)] - margin ||
    mansionDegree < margin;
  const moon = places[1];
  if (onBoundary(moon.mansion, moon.mansionDegree, moon.palaceDegree)) bad.push('身坐两歧');
  const [lifeInMansion, lifeInPalace] = [life.mansionDegree, life.palaceDegree].map((degree) => Number(fixed2(degree)));
  if (onBoundary(life.mansion, lifeInMansion, lifeInPalace)) bad.push('命坐两歧');
}

/** Lords of palaces in branches and mansions that are their own, or that are lost to them. */
function judgeLords(
  branches: PatternFacts['branches'],
  mansions: PatternFacts['mansions'],
  good: string[],
  bad: string[],
) {
  const lordOf = ([palace]: readonly string[]) => branchLord(branches[palace]);
  const isHome = (palace: readonly string[]) => SEATS[lordOf(palace)][0].includes(branches[lordOf(palace)]);
  const isLost = (palace: readonly string[]) => SEATS[lordOf(palace)][1].includes(branches[lordOf(palace)]);
  const isInMansion = (palace: readonly string[]) => mansionLord(mansions[lordOf(palace)]) === lordOf(palace);
  const isOffMansion = (palace: readonly string[]) =>
    mansionLord(mansions[lordOf(palace)]) === SEATS[lordOf(palace)][2];
  const shortNames = (pair: readonly (readonly string[])[]) => pair.map(([, short]) => short).join('');

  for (const palace of LORD_PALACES) if (isOffMansion(palace) && isLost(palace)) bad.push(`${palace[1]}失躔垣`);
  for (const pair of LORD_PAIRS) {
    if (pair.every(isOffMansion)) bad.push(`${shortNames(pair)}失躔`);
    if (pair.every(isLost)) bad.push(`${shortNames(pair)}失垣`);
  }
  for (const palace of LORD_PALACES) if (isInMansion(palace) && isHome(palace)) good.push(`${palace[1]}星殿垣`);
  for (const pair of LORD_PAIRS) {
    if (pair.every(isInMansion)) good.push(`${shortNames(pair)}登殿`);
    if (pair.every(isHome)) good.push(`${shortNames(pair)}入垣`);
  }
}
