import { BRANCHES, EarthlyBranch, Ganzhi } from '../../../calendar_core/core/cycle';
import { fourLessons, generalsFrom, hiddenStem, isDayHour, NOBLE_BRANCHES } from '../../rules/liuren_plate';
import { sixRelativeOf } from '../../rules/six_relatives';
import { lookupTransmissions } from './liuren_lessons';

const GENERALS = [...'贵蛇朱合勾青空白常玄阴后'];
const GENERAL_NAMES = [
  ...['贵人', '螣蛇', '朱雀', '六合', '勾陈', '青龙', '天空', '白虎', '太常', '玄武', '太阴', '天后'],
];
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
  const day = Ganzhi.named(dayStem + dayBranch);
  const hour = EarthlyBranch.named(hourBranch);
  const turn = EarthlyBranch.named(sunPalace).index - hour.index;
  const heaven = EarthlyBranch.all.map((place) => place.step(turn));

  const noble = EarthlyBranch.named(NOBLE_BRANCHES[isDayHour(hour) ? 0 : 1][day.stem.index]);
  const generals = generalsFrom(noble, turn);
  const generalOver = (branch: EarthlyBranch) => GENERALS[generals[branch.index]];
  const stemOf = (branch: EarthlyBranch) => hiddenStem(branch, day)?.name ?? NO_STEM;

  const lessons = fourLessons(day, turn);
  const transmissions = [...lookupTransmissions(day.name, lessons[3].upper.name).slice(0, 3)].map(EarthlyBranch.named);
  const relations = transmissions.map(({ element }) => sixRelativeOf(day.stem.element, element));
  const marks = heaven.map((branch) =>
    transmissions.reduce((text, transmission, which) => {
      if (transmission !== branch) return text;
      return text ? text + MARKS[which] : stemOf(branch) + relations[which] + MARKS[which];
    }, ''),
  );
  return {
    gnm: heaven.join(''),
    four: [
      lessons.map(({ upper }) => upper.name).join(''),
      lessons.map(({ stem, lower }) => (stem ?? lower).name).join(''),
    ],
    three: transmissions.map(({ name }) => name),
    three_gan: transmissions.map(stemOf),
    three_relation: relations,
    three_helper: transmissions.map(generalOver),
    liurenHtml: lessons.map(({ upper }) => generalOver(upper)).join(''),
    helpMan: heaven.map((branch) => GENERAL_NAMES[generals[branch.index]]),
    chuan: marks,
    kong: BRANCHES.map((branch) => (voids[2].includes(branch) ? '日空' : voids[3].includes(branch) ? '时空' : '')),
  };
}
