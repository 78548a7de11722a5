import { BRANCHES } from '../../../calendar_core/core/cycle';
import { branchIndex, branchLord } from '../engine/tables';
import { ages, limitLine, limitYears } from './age_ring';
import { bodies } from './body_ring';
import { cornerTexts } from './corner_texts';
import type { SkyPainters } from './draw_wheel';
import { lifeMarks, mansions } from './mansion_ring';
import { aroundBranches, centre, fullAndVoidMarks, palaceNames, TRIGRAMS, word } from './palace_rings';
import type { Span } from './pen';
import { drawRings, palaceBorders, type Ring } from './ring_steps';
import { branchZones, spiritRow } from './spirit_ring';
import type { Wheel } from './wheel';

/** 壬遁七政: a heaven plate that turns over the birth chart, with the boards of 六壬 and 奇门. */
export function drawRenDunChart(wheel: Wheel, sky?: SkyPainters) {
  const { asterismMode: plate } = wheel.chart.settings;
  cornerTexts(wheel);
  if (plate === '星官') return sky?.drawAsterismPlate(wheel);
  drawRings(wheel, wheel.flow ? FLOW_RINGS : BIRTH_RINGS, { dashed: 410 });
  limitYears(wheel, 495);
  transmissions(wheel);
  if (wheel.flow) {
    palaceBorders(wheel, [48, 145], [245, 325], [410, 480]);
    limitLine(wheel, [325, 345], [180, 212]);
  } else {
    palaceBorders(wheel, [48, 180], [255, 310], [410, 480]);
    limitLine(wheel, [310, 335], [180, 216]);
  }
  if (plate !== '无') sky?.drawEarth(wheel, (wheel.flow ? EARTH_IN_FLOW : EARTH)[plate]);
}

/** Up to the border of a ring. */
const EARTH = { 地球盘1: 150, 地球盘2: 335 };
const EARTH_IN_FLOW = { 地球盘1: 115, 地球盘2: 345 };

const heavenRings: Ring[] = [
  [480, 'outer', heavenSpirits],
  [440, 'plain', heavenBranches],
  [
    410,
    'mansions',
    (wheel) => {
      const turn = wheel.frame.heavenTurn;
      mansions(wheel, { at: 397, borders: [380, 410], ground: 'mansions', size: 23, turn });
      lifeMarks(wheel, turn, [380, 386], [404, 410]);
    },
  ],
];

const innerMansions: Ring = [
  210,
  'plain',
  (wheel) => mansions(wheel, { at: 193, borders: [180, 210], ground: 'plain', size: 22 }),
];

const centreRing: Ring = [48, 'outer', (wheel) => centre(wheel, { size: 22, mark: qimenOf(wheel)?.zhong })];

const BIRTH_RINGS: Ring[] = [
  ...heavenRings,
  [380, 'plain', (wheel) => heavenBodies(wheel, 353)],
  [335, 'outer', (wheel) => ages(wheel, { at: 322.5, ticks: [310, 335], size: 16 })],
  [310, 'spirits', (wheel) => birthSpirits(wheel, [296, 272])],
  [255, 'plain', (wheel) => birthBodies(wheel, 232)],
  innerMansions,
  [180, 'plain', (wheel) => palaceNames(wheel, [150, 180], 23, wheel.frame.turnToMao)],
  [150, 'plain', (wheel) => innerTexts(wheel, [130, 100])],
  centreRing,
];

const FLOW_RINGS: Ring[] = [
  ...heavenRings,
  [380, 'plain', (wheel) => heavenBodies(wheel, 363)],
  [345, 'outer', (wheel) => ages(wheel, { at: 334.5, ticks: [325, 345], size: 16 })],
  [325, 'spirits', (wheel) => birthSpirits(wheel, [316, 297])],
  [285, 'yearBodies', yearSpirits],
  [245, 'plain', (wheel) => birthBodies(wheel, 227)],
  innerMansions,
  [180, 'yearBodies', yearBodies],
  [145, 'plain', (wheel) => palaceNames(wheel, [115, 145], 23, wheel.frame.turnToMao)],
  [115, 'plain', (wheel) => innerTexts(wheel, [100])],
  centreRing,
];

/** 壬遁 shows both boards. */
const liurenOf = ({ chart }: Wheel) =>
  ['壬遁', '六壬'].includes(chart.settings.renDunMode) ? chart.liuren : undefined;
const qimenOf = ({ chart }: Wheel) => (['壬遁', '奇门'].includes(chart.settings.renDunMode) ? chart.qimen : undefined);

const MOST_SPIRITS = 8;

interface Leader {
  name: string;
  colour: string;
}

/** The generals of 六壬 and, over the heaven plate, the deities of 奇门 lead the spirits of a branch. */
function leadersOf(wheel: Wheel, branch: number, withDeities: boolean): Leader[] {
  const { chart, colours } = wheel;
  const place = (branch + 15 - branchIndex(chart.life.palace)) % 12;
  const general = liurenOf(wheel)?.generals[place];
  const deity = withDeities && qimenOf(wheel)?.shen[place];
  return [
    ...(general ? [{ name: general, colour: colours.redText }] : []),
    ...(deity ? [{ name: deity, colour: colours.qimen }] : []),
  ];
}

function ledSpirits(wheel: Wheel, lists: readonly (readonly string[])[], at: Span, { slots, turn }: LedRing) {
  for (const [branch, spirits] of lists.entries()) {
    const leaders = leadersOf(wheel, branch, turn !== undefined);
    const names = [...leaders.map(({ name }) => name), ...spirits];
    const row = { names, at, colour: wheel.colours.spirit, size: 18, slots, turn, most: MOST_SPIRITS };
    spiritRow(wheel, branch, row, (place) => leaders[place] && { colour: leaders[place].colour, bold: true });
  }
}

interface LedRing {
  slots: Span;
  turn?: number;
}

function heavenSpirits(wheel: Wheel) {
  branchZones(wheel, '天盘', [440, 480], wheel.frame.heavenTurn);
  ledSpirits(wheel, wheel.chart.shensha.天盘, [471, 449], { slots: [15, 30], turn: wheel.frame.heavenTurn });
}

function birthSpirits(wheel: Wheel, at: Span) {
  branchZones(wheel, '本命', [wheel.flow ? 285 : 255, at[0] + 12]);
  ledSpirits(wheel, wheel.chart.shensha.本命, at, { slots: [20, 29] });
}

function yearSpirits(wheel: Wheel) {
  branchZones(wheel, '流年', [245, 285]);
  for (const [branch, names] of wheel.chart.shensha.流年.entries()) {
    const row = {
      at: [277, 258],
      colour: wheel.colours.yearSpirit,
      size: 18,
      slots: [15, 30],
      most: MOST_SPIRITS,
    } as const;
    spiritRow(wheel, branch, { names, ...row });
  }
}

/** Stem and star of 奇门 stand on both sides of a branch. */
function heavenBranches(wheel: Wheel) {
  const { frame, colours } = wheel;
  const qimen = qimenOf(wheel);
  aroundBranches(wheel, BRANCHES, 425, { size: 22, colour: colours.redText }, frame.turnToMao);
  if (!qimen) return;
  const style = { size: 22, colour: colours.qimen };
  aroundBranches(wheel, qimen.tian, 425, style, -8.18);
  aroundBranches(wheel, qimen.xing, 425, style, 8.18);
}

function heavenBodies(wheel: Wheel, at: number) {
  const turn = wheel.frame.heavenTurn;
  const angleOf = (longitude: number) => wheel.frame.body(longitude) + turn;
  bodies(wheel, { ...birthRing(wheel), angleOf, at, leader: [380, 375], gap: 7 });
}

const birthBodies = (wheel: Wheel, at: number) =>
  bodies(wheel, { ...birthRing(wheel), at, leader: [210, at - 14], gap: 9 });

const birthRing = (wheel: Wheel) => ({
  bodies: wheel.chart.birth.bodies,
  size: 26,
  circled: wheel.shows('顶星圈起') ? wheel.chart.topStars.birth : undefined,
  labels: wheel.chart.birth.labels,
});

function yearBodies(wheel: Wheel) {
  bodies(wheel, {
    bodies: wheel.chart.second.bodies,
    at: 160,
    leader: [180, 174],
    gap: 12,
    size: 24,
    colour: wheel.colours.soft,
  });
}

/** Doors and stems of the earth plate, or rulers and trigrams; the branches; the marks beside them. */
function innerTexts(wheel: Wheel, radii: readonly number[]) {
  const { colours, chart } = wheel;
  const qimen = qimenOf(wheel);
  const texts = qimen ? [qimen.men, qimen.di] : [BRANCHES.map(branchLord), TRIGRAMS];
  const colour = qimen ? colours.qimen : colours.soft;
  for (const [i, at] of radii.entries()) aroundBranches(wheel, texts[i], at, { size: 22, colour });
  fullAndVoidMarks(wheel, radii[0] + 7);
  const [age, month] = [chart.limits.minorLimit, chart.limits.monthLimit];
  for (const branch of BRANCHES) {
    const limit = branch === age ? colours.redText : colours.strong;
    const style = { size: 22, colour: branch === month ? colours.bodies[1] : limit };
    word(wheel, branch, wheel.frame.sector(branchIndex(branch)).centre, 68, 0, style);
  }
}

/** 三传 and 空亡 outside, from right to left above. */
function transmissions(wheel: Wheel) {
  const liuren = liurenOf(wheel);
  if (!liuren) return;
  for (const [branch, transmission] of liuren.marks.entries()) {
    const text = [transmission, liuren.voids[branch]].filter(Boolean).join(' ');
    const style = { size: 19, colour: wheel.colours.ink, bold: true };
    word(wheel, text, wheel.frame.sector(branch).centre, 495, -2.6, style);
  }
}
