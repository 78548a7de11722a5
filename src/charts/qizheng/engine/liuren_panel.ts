import { BRANCHES, EarthlyBranch, Ganzhi, HeavenlyStem } from '../../../calendar_core/core/cycle';
import { mod } from '../../../calendar_core/core/numbers';
import { sixRelativeOf } from '../../rules/six_relatives';
import { stemLodging } from '../../rules/stem_lodging';
import { lookupTransmissions } from './liuren_lessons';
import { branchIndex, stemIndex } from './tables';

const GENERALS = [...'贵蛇朱合勾青空白常玄阴后'];
const GENERAL_NAMES = [
  ...['贵人', '螣蛇', '朱雀', '六合', '勾陈', '青龙', '天空', '白虎', '太常', '玄武', '太阴', '天后'],
];
/** Where 贵人 stands by the day stem, by day and by night. */
const NOBLE_BY_DAY = '丑子亥亥丑子丑午巳巳';
const NOBLE_BY_NIGHT = '未申酉酉未申未寅卯卯';
const NO_STEM = '　';
const MARKS = ['初', '中', '末'];

/** Texts and lists of twelve go by the branch of the earth plate, 子 to 亥. */
export interface LiurenPanel {
  readonly gnm: string;
  readonly four: readonly [string, string];
  readonly three: readonly string[];
  readonly three_gan: readonly string[];
  readonly three_relation: readonly string[];
  readonly three_helper: readonly string[];
  readonly liurenHtml: string;
  readonly helpMan: readonly string[];
  readonly chuan: readonly string[];
  readonly kong: readonly string[];
}

/** A 六壬 plate of the chart: the sun's palace stands over the hour. `voids` are the void branches of the four pillars. */
export function buildLiurenPanel(pillars: readonly string[], sunPalace: string, voids: readonly string[]): LiurenPanel {
  const [dayStem, dayBranch, , hourBranch] = pillars.slice(4, 8);
  const turn = branchIndex(sunPalace) - branchIndex(hourBranch);
  const heaven = BRANCHES.map((_, index) => BRANCHES[mod(index + turn, 12)]);
  const above = (branch: string) => heaven[branchIndex(branch)];
  const under = (branch: string) => heaven.indexOf(branch as (typeof BRANCHES)[number]);

  const isDay = '卯辰巳午未申'.includes(hourBranch);
  const noble = under((isDay ? NOBLE_BY_DAY : NOBLE_BY_NIGHT)[stemIndex(dayStem)]);
  const direction = noble >= 5 && noble <= 10 ? -1 : 1;
  const generals = BRANCHES.map((_, index) => mod((index - noble) * direction, 12));

  const day = Ganzhi.named(dayStem + dayBranch);
  const firstOfTen = under(day.xunShou.branch.name);
  const stems = BRANCHES.map((_, index) => HeavenlyStem.all[mod(index - firstOfTen, 12)]?.name ?? NO_STEM);

  const first = above(stemLodging(day.stem).name);
  const third = above(dayBranch);
  const uppers = [above(third), third, above(first), first];
  const transmissions = [...lookupTransmissions(dayStem + dayBranch, first).slice(0, 3)];
  const relations = transmissions.map((branch) => sixRelativeOf(day.stem.element, EarthlyBranch.named(branch).element));
  const places = transmissions.map(under);
  const marks = BRANCHES.map((_, index) =>
    places.reduce((text, place, which) => {
      if (place !== index) return text;
      return text ? text + MARKS[which] : stems[place] + relations[which] + MARKS[which];
    }, ''),
  );
  return {
    gnm: heaven.join(''),
    four: [uppers.join(''), third + dayBranch + first + dayStem],
    three: transmissions,
    three_gan: places.map((place) => stems[place]),
    three_relation: relations,
    three_helper: places.map((place) => GENERALS[generals[place]]),
    liurenHtml: uppers.map((branch) => GENERALS[generals[under(branch)]]).join(''),
    helpMan: generals.map((general) => GENERAL_NAMES[general]),
    chuan: marks,
    kong: BRANCHES.map((branch) => (voids[2].includes(branch) ? '日空' : voids[3].includes(branch) ? '时空' : '')),
  };
}
