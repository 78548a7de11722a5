import { mod } from '../../../calendar_core/core/numbers';
import type { PatternFacts, PatternRequest } from './pattern_facts';
import { branchIndex, branchLord, fixed2, LIFE_PALACES, MANSIONS, mansionLord } from './tables';

const GOOD_PALACES = ['命宫', '财帛', '田宅', '官禄', '福德', '夫妻', '男女'];
/** Palaces whose lords are evaluated, also together in pairs such as 财帛 and 田宅. */
const LORD_PALACES = [
  { palace: '财帛', short: '财' },
  { palace: '田宅', short: '田' },
  { palace: '官禄', short: '官' },
  { palace: '福德', short: '福' },
  { palace: '夫妻', short: '夫' },
  { palace: '男女', short: '嗣' },
];

const GOOD_IN_TRINE = [
  '紫微',
  '禄勋',
  '驿马',
  '岁驾',
  '岁殿',
  '斗杓',
  '唐符',
  '国印',
  '天贵',
  '玉贵',
];
// biome-ignore format: rows of a table
const BAD_IN_TRINE = [
  '羊刃', '天雄', '的杀', '劫杀', '飞廉', '剑锋', '大耗', '天耗', '地耗', '死符', '病符',
  '孤辰', '寡宿', '三刑', '六害',
];
/** Shensha that are bad or good with 命 or 身. */
const BAD_COMPANIONS = [
  '飞廉',
  '剑锋',
  '大耗',
  '天耗',
  '地耗',
  '死符',
  '病符',
  '的杀',
  '劫杀',
  '天雄',
];
const GOOD_COMPANIONS = ['卦气', '禄勋', '斗杓', '长生', '帝旺', '岁驾', '国印'];

// biome-ignore format: rows of a table
const OPPOSITE_BODIES = [
  '土金对生', '水木对生', '金水对生', '木火对生', '火土对生',
  '火水对克', '金火对克', '木金对克', '水土对克', '土木对克',
];

interface Dignity {
  /** Branches where a body is at home, and where it is lost. */
  home: string;
  lost: string;
  /** The lord of the mansions where it is lost. */
  lostMansions: string;
}

const DIGNITIES: Readonly<Record<string, Dignity>> = {
  日: { home: '午', lost: '未', lostMansions: '月' },
  月: { home: '未', lost: '午', lostMansions: '日' },
  水: { home: '巳申', lost: '子丑', lostMansions: '土' },
  金: { home: '辰酉', lost: '卯戌', lostMansions: '火' },
  火: { home: '卯戌', lost: '巳申', lostMansions: '水' },
  木: { home: '寅亥', lost: '辰酉', lostMansions: '金' },
  土: { home: '子丑', lost: '寅亥', lostMansions: '木' },
};

/** A palace, shensha that occur in it together, and the name of the pattern. */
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

export interface Pattern {
  readonly name: string;
  readonly isGood: boolean;
}

const good = (name: string): Pattern => ({ name, isGood: true });
const bad = (name: string): Pattern => ({ name, isGood: false });
/** A pattern that is good or bad like its palace. */
const asPalace = (palace: string, name: string): Pattern => ({
  name,
  isGood: GOOD_PALACES.includes(palace),
});

/** Patterns of palaces, their lords and their shensha. */
export function palacePatterns(request: PatternRequest, facts: PatternFacts): Pattern[] {
  const seats = seatsOf(request, facts);
  return [
    ...sunAndMoon(seats),
    ...oppositions(seats),
    ...strengthOfLords(facts),
    ...lifeAndBody(seats),
    ...seatsOfLords(seats),
    ...companyInPalaces(seats),
    ...onBoundaries(request),
  ];
}

type Seats = ReturnType<typeof seatsOf>;

/** Positions of a chart's points: bodies, palaces and their lords, 命 and 身. */
function seatsOf({ shensha }: PatternRequest, { branches }: PatternFacts) {
  const indexOf = (point: string) => branchIndex(branches[point]);
  const shenshaWith = (point: string) => shensha[indexOf(point)];
  return {
    branches,
    indexOf,
    palaceAt: (index: number) => LIFE_PALACES[mod(indexOf('命') - index, 12)],
    shenshaAt: (index: number) => shensha[mod(index, 12)],
    /** Whether a point's palace has all these shensha. */
    holds: (point: string, names: string) =>
      names.split(' ').every((name) => shenshaWith(point).includes(name)),
  };
}

/** Patterns of the palace that forms a trine with sun and moon, or that is between them. */
function* sunAndMoon({ indexOf, palaceAt, shenshaAt }: Seats) {
  const sun = indexOf('日');
  const apart = mod(indexOf('月') - sun, 12);
  const enclosed = (words: string, palace: string) => asPalace(palace, `${words}${palace[0]}宫`);
  if (apart === 4 || apart === 8) {
    yield enclosed('日月拱', palaceAt(sun - apart));
    for (const name of shenshaAt(sun - apart)) {
      if (GOOD_IN_TRINE.includes(name)) yield good(`日月拱${name}`);
      else if (BAD_IN_TRINE.includes(name)) yield bad(`日月拱${name}`);
    }
  }
  if (apart === 2 || apart === 10) yield enclosed('日月夹', palaceAt(sun + (apart === 2 ? 1 : -1)));
}

/** Patterns of two bodies in opposite palaces. Their names begin with the bodies. */
function* oppositions({ indexOf }: Seats) {
  for (const name of OPPOSITE_BODIES) {
    const [body, otherBody] = name;
    if (mod(indexOf(body) - indexOf(otherBody), 12) === 6) yield bad(name);
  }
}

/** Patterns of lords in branches and mansions where they are at home, or lost. */
function* strengthOfLords({ branches, mansions }: PatternFacts) {
  const lords = LORD_PALACES.map(({ palace, short }) => {
    const lord = branchLord(branches[palace]);
    const { home, lost, lostMansions } = DIGNITIES[lord];
    const lordOfMansion = mansionLord(mansions[lord]);
    return {
      short,
      isHome: home.includes(branches[lord]),
      isLost: lost.includes(branches[lord]),
      isInOwnMansion: lordOfMansion === lord,
      isInLostMansion: lordOfMansion === lostMansions,
    };
  });
  for (const { short, isHome, isLost, isInOwnMansion, isInLostMansion } of lords) {
    if (isInLostMansion && isLost) yield bad(`${short}失躔垣`);
    if (isInOwnMansion && isHome) yield good(`${short}星殿垣`);
  }
  for (const pair of [lords.slice(0, 2), lords.slice(2, 4), lords.slice(4)]) {
    const names = pair.map(({ short }) => short).join('');
    if (pair.every((lord) => lord.isInLostMansion)) yield bad(`${names}失躔`);
    if (pair.every((lord) => lord.isLost)) yield bad(`${names}失垣`);
    if (pair.every((lord) => lord.isInOwnMansion)) yield good(`${names}登殿`);
    if (pair.every((lord) => lord.isHome)) yield good(`${names}入垣`);
  }
}

/** Patterns of the shensha with 命 and 身. */
function* lifeAndBody({ holds }: Seats) {
  const lifeOnBlade = holds('命', '羊刃');
  const bodyOnBlade = holds('身', '羊刃');
  if (lifeOnBlade) yield bad('命坐刃乡');
  if (bodyOnBlade) yield bad('身坐刃乡');
  if (lifeOnBlade && bodyOnBlade) yield bad('身命坐刃');
  if (holds('身', '禄勋 卦气')) yield good('身坐卦禄');
  if (holds('命', '斗杓 帝旺')) yield good('斗旺坐命');
  if (holds('命', '临官 天贵') || holds('命', '临官 玉贵')) yield good('命临官贵');
  for (const name of BAD_COMPANIONS) {
    if (holds('命', name)) yield bad(`命临${name}`);
    if (holds('身', name)) yield bad(`身临${name}`);
  }
  for (const name of GOOD_COMPANIONS) {
    if (holds('命', name)) yield good(`命临${name}`);
    if (holds('身', name)) yield good(`身临${name}`);
  }
}

/** Patterns of the palaces that hold 身 and the palace lords. */
function* seatsOfLords({ indexOf, palaceAt }: Seats) {
  const seatOf = (point: string) => palaceAt(indexOf(point));
  yield asPalace(seatOf('命宫主'), `命入${seatOf('命宫主')}`);
  const body = seatOf('身');
  if (body === '兄弟') yield good('身居闲极');
  else if (body !== '命宫') yield asPalace(body, `身居${body}`);
  for (const { palace, short } of LORD_PALACES) {
    const seat = seatOf(`${palace}主`);
    yield GOOD_PALACES.includes(seat) ? good(`${short}守${seat}`) : bad(`${short}入${seat}`);
  }
}

/** Patterns of shensha and lords that meet in a palace. */
function* companyInPalaces({ branches, holds }: Seats) {
  if (holds('官禄', '斗杓')) yield good('斗杓指禄');
  if (branches.官禄主 === branches.福德主) {
    yield good('福官会聚');
    for (const [palace, name] of JOINED_LORDS) {
      if (branches[palace] === branches.官禄主) yield good(name);
    }
  }
  for (const [palace, names, name] of BAD_COMPANY) {
    if (holds(palace, names)) yield bad(name);
  }
  if (branches.计 === branches.男女 && holds('男女', '羊刃')) yield bad('计刃儿位');
}

/** Patterns of 身, the moon's position, and 命 near the border of a mansion or palace. */
function* onBoundaries({ life, bodies, system, margin }: PatternRequest) {
  const isOnBoundary = (mansion: string, mansionDegree: number, palaceDegree: number) =>
    palaceDegree > 30 - margin ||
    palaceDegree < margin ||
    mansionDegree > system.mansionWidths[MANSIONS.indexOf(mansion)] - margin ||
    mansionDegree < margin;
  const moon = bodies[1];
  if (isOnBoundary(moon.mansion, moon.mansionDegree, moon.palaceDegree)) yield bad('身坐两歧');
  const rounded = (degree: number) => Number(fixed2(degree));
  if (isOnBoundary(life.mansion, rounded(life.mansionDegree), rounded(life.palaceDegree))) {
    yield bad('命坐两歧');
  }
}
