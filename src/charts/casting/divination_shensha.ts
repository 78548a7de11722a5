import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { dayPillar, FourPillars, type PillarRule } from '../../calendar_core/core/pillars';
import { SolarTerm } from '../../calendar_core/core/solar_term';

type ShenshaGroup = '年支神煞' | '季节神煞' | '月支神煞' | '日干神煞' | '日支神煞';

/** Each entry consists of a shensha and its branch, such as "驿马-寅". */
export type ShenshaGroups = Record<ShenshaGroup, string[]>;

/** The branches of each shensha, by the day's branch from 子 on. */
const BY_DAY_BRANCH = table(`
  驿马 寅亥申巳寅亥申巳寅亥申巳
  华盖 辰丑戌未辰丑戌未辰丑戌未
  劫煞 巳寅亥申巳寅亥申巳寅亥申
  灾煞 午卯子酉午卯子酉午卯子酉
  亡神 亥申巳寅亥申巳寅亥申巳寅
  破碎 巳丑酉巳丑酉巳丑酉巳丑酉
  将星 子酉午卯子酉午卯子酉午卯
  雨师 申酉戌亥子丑寅卯辰巳午未
  晴朗 午未申酉戌亥子丑寅卯辰巳
  丘神 戌未辰丑戌未辰丑戌未辰丑
`);

/** By the day's stem from 甲 on. */
const BY_DAY_STEM = table(`
  日德 寅申巳亥巳寅申巳亥巳
  禄 寅卯巳午巳午申酉亥子
  喜神 寅亥申午巳寅亥申午巳
  游都 丑子寅巳申丑子寅巳申
  鲁都 未午申亥寅未午申亥寅
  飞符 巳辰卯寅丑午未申酉戌
`);

/** By month from 寅 on. */
const BY_MONTH = table(`
  生气 子丑寅卯辰巳午未申酉戌亥
  死神 巳午未申酉戌亥子丑寅卯辰
  死气 午未申酉戌亥子丑寅卯辰巳
  血支 丑寅卯辰巳午未申酉戌亥子
  血忌 丑未寅申卯酉辰戌巳亥午子
  天医 辰巳午未申酉戌亥子丑寅卯
  地医 戌亥子丑寅卯辰巳午未申酉
  飞魂 亥子丑寅卯辰巳午未申酉戌
  天鬼 酉午卯子酉午卯子酉午卯子
  天马 午申戌子寅辰午申戌子寅辰
  天财 辰午申戌子寅辰午申戌子寅
  成神 巳申亥寅巳申亥寅巳申亥寅
  皇恩 未酉亥丑卯巳未酉亥丑卯巳
  丧魄 未辰丑戌未辰丑戌未辰丑戌
  天鸡 酉申未午巳辰卯寅丑子亥戌
  月厌 戌酉申未午巳辰卯寅丑子亥
  飞廉 戌巳午未寅卯辰亥子丑申酉
  四煞 未辰丑戌未辰丑戌未辰丑戌
  桃花 卯子酉午卯子酉午卯子酉午
  长绳 亥戌酉申未午巳辰卯寅丑子
  奸门 申亥寅巳申亥寅巳申亥寅巳
  阴神 未午巳辰卯寅丑子亥戌酉申
  天盗 寅亥申巳寅亥申巳寅亥申巳
  盗神 卯午酉子卯午酉子卯午酉子
`);

const SEASONS = ['春季', '夏季', '秋季', '冬季'] as const;
type Season = (typeof SEASONS)[number];

const BY_SEASON = table(`
  皇书 寅巳申亥
  浴盆 辰未戌丑
  孤辰 巳申亥寅
  火鬼 午酉子卯
  丧车 酉子卯午
  天喜 戌丑辰未
  寡宿 丑辰未戌
  天赦 戊寅,甲午,戊申,甲子
  游神 丑子亥戌
  戏神 巳子酉辰
  哭神 未戌丑辰
  贼神 卯午酉子
  飞祸 申寅巳亥
`);

/** On one branch after another, from that of the year on. */
const YEAR_SHENSHA = '太岁 太阳 丧门 合神 官符 小耗 大耗 年墓 白虎 德神 吊客 病符'.split(' ');

export function collectShenshaGroups(moment: LocalDateTime, rule?: PillarRule): ShenshaGroups {
  const pillars = FourPillars.of(moment, rule);
  return {
    年支神煞: YEAR_SHENSHA.map(
      (name, index) => `${name}-${pillars.yearPillar.branch.step(index).name}`,
    ),
    季节神煞: entriesOf(BY_SEASON, SEASONS.indexOf(seasonOfMoment(moment))),
    月支神煞: entriesOf(BY_MONTH, pillars.monthPillar.branch.step(-2).index),
    日干神煞: entriesOf(BY_DAY_STEM, pillars.dayPillar.stem.index),
    日支神煞: entriesOf(BY_DAY_BRANCH, pillars.dayPillar.branch.index),
  };
}

/** Returns the day's shensha on one line, truncated to `maxLength` with "...". */
export function dayShenshaSummary(groups: ShenshaGroups, maxLength = Number.POSITIVE_INFINITY) {
  const text = [...groups.日支神煞, ...groups.日干神煞].join('  ');
  return text.length > maxLength ? `${text.slice(0, maxLength)}...` : text;
}

/** Seasons begin at the exact moments of their solar terms. */
export function seasonOfMoment(moment: LocalDateTime): Season {
  const since = (term: string) => moment.secondsSince(SolarTerm.named(moment.year, term).time);
  if (since('立春') <= 0 || since('立冬') >= 0) return '冬季';
  if (since('立夏') < 0) return '春季';
  return since('立秋') < 0 ? '夏季' : '秋季';
}

/** Uses the calendar date, to which 23:30 still belongs. */
export const isYangCastingDay = (moment: LocalDateTime) =>
  dayPillar(moment.date).stem.yinYang === '阳';

type ShenshaTable = [name: string, places: string[]][];

function table(text: string): ShenshaTable {
  return text
    .trim()
    .split(/\n\s*/)
    .map((row) => {
      const [name, places] = row.split(' ');
      return [name, places.split(places.includes(',') ? ',' : '')];
    });
}

const entriesOf = (table: ShenshaTable, column: number) =>
  table.map(([name, places]) => `${name}-${places[column]}`);
