import { mod } from '../../../calendar_core/core/numbers';
import type { PatternFacts, PatternRequest } from './pattern_facts';
import { branchIndex, branchLord, fixed2, LIFE_PALACES, MANSIONS, mansionLord } from './tables';

const GOOD_PALACES = ['命宫', '财帛', '田宅', '官禄', '福德', '夫妻', '男女'];
/** The palaces whose lords are evaluated, with their short names. Each pair is also evaluated together. */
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
// biome-ignore format: rows of a table
const BAD_IN_TRINE = [
  '羊刃', '天雄', '的杀', '劫杀', '飞廉', '剑锋', '大耗', '天耗', '地耗', '死符', '病符',
  '孤辰', '寡宿', '三刑', '六害',
];
const BAD_SEATS = ['飞廉', '剑锋', '大耗', '天耗', '地耗', '死符', '病符', '的杀', '劫杀', '天雄'];
const GOOD_SEATS = ['卦气', '禄勋', '斗杓', '长生', '帝旺', '岁驾', '国印'];

// biome-ignore format: rows of a table
const OPPOSITIONS = [
  '土金对生', '水木对生', '金水对生', '木火对生', '火土对生',
  '火水对克', '金火对克', '木金对克', '水土对克', '土木对克',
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
const asPalace = (palace: string, name: string): Pattern => ({ name, isGood: GOOD_PALACES.includes(palace) });

/** Patterns of palaces, their lords and their shensha. */
export function palacePatterns(request: PatternRequest, { branches, mansions }: PatternFacts): Pattern[] {
  const seats = seatsOf(request, branches);
  return [
    ...sunAndMoon(seats),
    ...OPPOSITIONS.filter(([one, other]) => mod(seats.indexOf(one) - seats.indexOf(other), 12) === 6).map(bad),
    ...strengthOfLords(branches, mansions),
    ...lifeAndBody(seats),
    ...seatsOfLords(seats),
    ...companyInPalaces(seats),
    ...onBoundaries(request),
  ];
}

type Seats = ReturnType<typeof seatsOf>;

/** Positions of a chart's points: bodies, palaces and their lords, 命 and 身. */
function seatsOf({ shensha }: PatternRequest, branches: PatternFacts['branches']) {
  const indexOf = (point: string) => branchIndex(branches[point]);
  const shenshaWith = (point: string) => shensha[indexOf(point)];
  return {
    branches,
    indexOf,
    palaceAt: (index: number) => LIFE_PALACES[mod(indexOf('命') - index, 12)],
    shenshaAt: (index: number) => shensha[mod(index, 12)],
    /** Whether a point's palace has all these shensha. */
    holds: (point: string, names: string) => names.split(' ').every((name) => shenshaWith(point).includes(name)),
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

/** Patterns of lords in branches and mansions where they are at home, or lost. */
function* strengthOfLords(branches: PatternFacts['branches'], mansions: PatternFacts['mansions']) {
  const lordOf = ([palace]: readonly string[]) => branchLord(branches[palace]);
  const isHome = (palace: readonly string[]) => SEATS[lordOf(palace)][0].includes(branches[lordOf(palace)]);
  const isLost = (palace: readonly string[]) => SEATS[lordOf(palace)][1].includes(branches[lordOf(palace)]);
  const isInMansion = (palace: readonly string[]) => mansionLord(mansions[lordOf(palace)]) === lordOf(palace);
  const isOffMansion = (palace: readonly string[]) =>
    mansionLord(mansions[lordOf(palace)]) === SEATS[lordOf(palace)][2];

  for (const palace of LORD_PALACES) {
    if (isOffMansion(palace) && isLost(palace)) yield bad(`${palace[1]}失躔垣`);
    if (isInMansion(palace) && isHome(palace)) yield good(`${palace[1]}星殿垣`);
  }
  for (const pair of LORD_PAIRS) {
    const names = pair.map(([, short]) => short).join('');
    if (pair.every(isOffMansion)) yield bad(`${names}失躔`);
    if (pair.every(isLost)) yield bad(`${names}失垣`);
    if (pair.every(isInMansion)) yield good(`${names}登殿`);
    if (pair.every(isHome)) yield good(`${names}入垣`);
  }
}

/** Patterns of the shensha with 命 and 身. */
function* lifeAndBody({ holds }: Seats) {
  const [lifeOnBlade, bodyOnBlade] = ['命', '身'].map((point) => holds(point, '羊刃'));
  if (lifeOnBlade) yield bad('命坐刃乡');
  if (bodyOnBlade) yield bad('身坐刃乡');
  if (lifeOnBlade && bodyOnBlade) yield bad('身命坐刃');
  if (holds('身', '禄勋 卦气')) yield good('身坐卦禄');
  if (holds('命', '斗杓 帝旺')) yield good('斗旺坐命');
  if (holds('命', '临官 天贵') || holds('命', '临官 玉贵')) yield good('命临官贵');
  const seated = (names: readonly string[]) =>
    names.flatMap((name) => ['命', '身'].filter((point) => holds(point, name)).map((point) => `${point}临${name}`));
  yield* seated(BAD_SEATS).map(bad);
  yield* seated(GOOD_SEATS).map(good);
}

/** Patterns of the palaces that hold 身 and the palace lords. */
function* seatsOfLords({ indexOf, palaceAt }: Seats) {
  const seatOf = (point: string) => palaceAt(indexOf(point));
  yield asPalace(seatOf('命宫主'), `命入${seatOf('命宫主')}`);
  const body = seatOf('身');
  if (body === '兄弟') yield good('身居闲极');
  else if (body !== '命宫') yield asPalace(body, `身居${body}`);
  for (const [palace, short] of LORD_PALACES) {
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
  const [inMansion, inPalace] = [life.mansionDegree, life.palaceDegree].map((degree) => Number(fixed2(degree)));
  if (isOnBoundary(life.mansion, inMansion, inPalace)) yield bad('命坐两歧');
}
