import { mod, toRadians } from '../../../calendar_core/core/numbers';
import { toDegrees } from '../../../calendar_core/ephemeris/frame';
import type { QizhengChartResult } from '../engine/compute';
import type { PlacedBody } from '../engine/placement';
import { qizhengDisplayItems } from '../engine/setting_items';
import { displayFlag, type QizhengSettings } from '../engine/settings';
import { BODIES, branchIndex, MANSION_LORDS, mansionLord } from '../engine/tables';
import { WheelFrame } from './frame';
import { type Ground, MANSION_CELLS, ON_CELL, type WheelPalette, wheelPalette } from './palette';
import { type LineStyle, Pen, polar, type Span, type TextStyle } from './pen';
import { spreadLabels } from './spread_labels';

/** What a wheel is drawn from. */
export interface WheelRequest {
  chart: QizhengChartResult;
  owner: { gender: string; city?: string; latitude?: number; longitude?: number };
  /** With the bodies and spirits of the second moment. */
  flow: boolean;
  /** The branch that the names of the palaces begin at. */
  turnedPalace?: number;
  dark: boolean;
}

const ITEM_IDS = new Map(qizhengDisplayItems.map(({ id, label }) => [label, id]));

/** Whether the settings switch an item on, by its name there. */
export const isShown = (settings: QizhengSettings, label: string) => displayFlag(settings, ITEM_IDS.get(label)!);

/** What every step of drawing shares. */
export class Wheel {
  readonly pen = new Pen();
  readonly frame: WheelFrame;
  readonly colours: WheelPalette;

  constructor(readonly request: WheelRequest) {
    this.frame = new WheelFrame(this.model);
    this.colours = wheelPalette(request.dark);
  }

  get model() {
    return this.request.chart.model;
  }

  get map() {
    return this.request.chart.map;
  }

  get flow() {
    return this.request.flow;
  }

  shows(label: string) {
    return isShown(this.model.settings, label);
  }

  /** The centre can show 安身 for a woman. */
  get centresOnBody() {
    return this.shows('女命中心安身') && this.request.owner.gender === '女';
  }

  line(width: number, colour = this.colours.line): LineStyle {
    return { colour, width };
  }
}

/** The outer radius of a ring, its ground, and what is drawn in it. */
export type Ring = readonly [radius: number, ground: Ground, ...steps: ((wheel: Wheel) => void)[]];

/** Draws the grounds and outlines of all rings, then what stands in them. */
export function drawRings(wheel: Wheel, rings: readonly Ring[], { dashed }: { dashed?: number } = {}) {
  const { pen, colours } = wheel;
  const hasOutlines = wheel.shows('显示宫环');
  for (const [place, [radius, ground]] of rings.entries()) {
    const opacity = hasOutlines ? '' : hexOf((9 - Math.min(place, 8)) / 10);
    pen.disc(radius, colours.ground[ground] + opacity);
    if (!hasOutlines) continue;
    pen.circle(radius, radius === dashed ? { ...wheel.line(1.5), dash: [radius / 16, radius / 24] } : wheel.line(1.5));
  }
  for (const [, , ...steps] of rings) for (const step of steps) step(wheel);
}

const hexOf = (opacity: number) =>
  Math.round(opacity * 255)
    .toString(16)
    .padStart(2, '0');

export function palaceBorders(wheel: Wheel, ...spans: Span[]) {
  if (!wheel.shows('显示宫界')) return;
  for (let branch = 0; branch < 12; branch++) {
    for (const span of spans) wheel.pen.spoke(wheel.frame.sector(branch).from, span, wheel.line(1.5));
  }
}

/** Ticks at whole degrees from some edges inwards or outwards; every fifth is longer. */
export function degreeTicks({ pen, colours }: Wheel, ...edges: (readonly [radius: number, length: number])[]) {
  for (let degree = 0; degree < 360; degree++) {
    const isFifth = degree % 5 === 0;
    const style = { colour: isFifth ? colours.line : colours.tick, width: isFifth ? 1 : 0.8 };
    for (const [radius, length] of edges) pen.spoke(degree, [radius, radius + length * (isFifth ? 1 : 0.62)], style);
  }
}

interface MansionRing {
  /** Radius of the names. */
  at: number;
  borders: Span;
  ground: Ground;
  size?: number;
  turn?: number;
  outerTicks?: Span;
}

const CELL_GAP = 0.46;
const LETTER = 1.15;

export function mansions(wheel: Wheel, { at, borders, ground, size = 24, turn = 0, outerTicks }: MansionRing) {
  const { pen, frame, colours } = wheel;
  const hasCells = wheel.shows('宿度彩色');
  const colourOf = (place: number) => {
    if (hasCells) return ON_CELL;
    return wheel.shows('宿名彩色') ? colours.bodies[BODIES.indexOf(MANSION_LORDS[place % 7])] : colours.soft;
  };
  const parts = frame.mansions;
  const letter = toDegrees((size * LETTER) / at);
  const places = spreadLabels(
    parts.map(({ centre }) => centre + turn),
    letter,
  );
  for (const [place, { name, from, to, width }] of parts.entries()) {
    if (hasCells && width > 2 * CELL_GAP) {
      const angles = [from + turn + CELL_GAP, to + turn - CELL_GAP] as const;
      pen.area(borders, angles, MANSION_CELLS[place % 7]);
    }
    if (!hasCells) pen.spoke(from + turn, borders, wheel.line(1.5));
    if (outerTicks) pen.spoke(from + turn, outerTicks, wheel.line(2));
    const rim = hasCells ? undefined : colours.ground[ground];
    pen.write(name, polar(places[place], at), { size, colour: colourOf(place), rim });
  }
}

interface BodyRing {
  bodies: readonly PlacedBody[];
  /** Where a degree lies, if the ring isn't that of the sky. */
  angleOf?: (longitude: number) => number;
  at: number;
  /** From the true place to the label. */
  leader: Span;
  gap: number;
  colour?: string;
  size?: number;
  /** Motion of 水 金 火 木 土, where it colours them. */
  motion?: readonly number[];
  circled?: readonly number[];
  tags?: BodyTags;
}

interface BodyTags {
  degrees: readonly { palaceDegree: number }[];
  labels: readonly (readonly string[])[];
}

export function bodies(wheel: Wheel, ring: BodyRing) {
  const { pen, frame, colours } = wheel;
  const { angleOf = (longitude) => frame.body(longitude), at, leader, size = 27 } = ring;
  const angles = ring.bodies.map(({ longitude }) => angleOf(longitude));
  const tags = ring.tags ? tagsOf(wheel, ring.tags) : [];
  const room = tags.length > 0 ? toDegrees((2 * BESIDE) / at) : 0;
  const places = spreadLabels(angles, Math.max(ring.gap, room));
  for (const [body, angle] of angles.entries()) {
    const place = polar(places[body], at);
    pen.line([polar(angle, leader[0]), polar(places[body], leader[1])], wheel.line(1.5));
    if (ring.circled?.includes(body)) pen.circle(16, wheel.line(1.5), place);
    const motion = ring.motion?.[body - 2] ?? 0;
    const plain = ring.colour ?? colours.ink;
    const own = (wheel.shows('行星彩色') && colours.bodies[body]) || plain;
    const colour = motion ? colours.motion[motion] : own;
    pen.write(ring.bodies[body].name, place, { size, colour, bold: motion > 0 });
    for (const [i, tagOf] of tags.entries()) {
      const radius = at + (tags.length > 1 ? BETWEEN * (i - 0.5) : 0);
      const beside = polar(places[body] + toDegrees(BESIDE / at), radius);
      pen.write(tagOf(body), beside, { size: 15, colour: plain, pixels: [6.4, 15] });
    }
  }
}

/** 化曜 whose first character says more than the second. */
const FIRST_CHARACTER = ['劫财', '比肩', '食神', '伤官', '枭神', '印绶'];
const shortLabel = (label: string) => (FIRST_CHARACTER.includes(label) ? label[0] : (label[1] ?? label[0]));

/** From a name to its tags, which follow it clockwise, and from one tag to the other. */
const BESIDE = 25;
const BETWEEN = 21.5;

function tagsOf(wheel: Wheel, { degrees, labels }: BodyTags): ((body: number) => string)[] {
  const degreeOf = (body: number) => String(Math.trunc(degrees[body]?.palaceDegree ?? 0));
  const labelOf = (body: number) => (body > 0 && labels[body]?.[0] ? shortLabel(labels[body][0]) : '');
  return [...(wheel.shows('度数角标') ? [degreeOf] : []), ...(wheel.shows('化曜角标') ? [labelOf] : [])];
}

/** Red marks where 命度 and 身度 lie. */
export function lifeMarks({ pen, frame, model, colours }: Wheel, spans: readonly Span[], turn = 0) {
  for (const point of [model.life, model.body]) {
    const angle = frame.point(point.position) + turn;
    for (const span of spans) pen.spoke(angle, span, { colour: colours.red, width: 5 });
  }
}

/** One text for each branch, in the middle of its part. */
export function aroundBranches(wheel: Wheel, texts: readonly string[], at: number, style: TextStyle, turn = 0) {
  for (const [branch, text] of [...texts].entries()) {
    wheel.pen.write(text, polar(wheel.frame.sector(branch).centre + turn, at), style);
  }
}

/** Of the branches. */
export const TRIGRAMS = [...'坎艮艮震巽巽离坤坤兑乾乾'];

/** A word along a ring, clockwise; its characters stand upright. */
export function word({ pen }: Wheel, text: string, angle: number, at: number, apart: number, style: TextStyle) {
  const characters = [...text];
  for (const [i, character] of characters.entries()) {
    pen.write(character, polar(angle + (i - (characters.length - 1) / 2) * apart, at), style);
  }
}

export const PALACE_NAMES = [
  ...['命宫', '财帛', '兄弟', '田宅', '男女', '奴仆', '夫妻', '疾厄', '迁移', '官禄', '福德', '相貌'],
];

export function palaceNames(wheel: Wheel, at: number, size: number, turn = 0) {
  const style = { size, colour: wheel.colours.strong };
  for (const [place, name] of PALACE_NAMES.entries()) {
    word(wheel, name, wheel.frame.palace(place).centre + turn, at, 12.86, style);
  }
}

/** + beside the branches of the pillars, − beside the void ones. */
export function fullAndVoidMarks(wheel: Wheel, at: number, size = 20) {
  if (!wheel.shows('显示虚实')) return;
  const { shi, xu } = wheel.map.xushi;
  const style = { size, colour: wheel.colours.strong };
  const mark = (branches: string, text: string, part: number) => {
    for (const branch of new Set(branches)) {
      const { centre, width } = wheel.frame.sector(branchIndex(branch));
      wheel.pen.write(text, polar(centre + part * width, at), style);
    }
  };
  mark(shi, '+', -0.36);
  mark(xu, '−', 0.36);
}

interface SpiritRow {
  names: readonly string[];
  /** Where the first and the second character stand. */
  at: Span;
  colour: string;
  size?: number;
  /** Parts of thirty: where the first name stands, and how far the names are apart. */
  slots?: Span;
  turn?: number;
}

/** How large characters can be that stand so far apart, also aslant. */
const APART = 0.86;
/** More can't be read beside one another. */
const MOST_IN_ROW = 12;

/** Names in the part of a branch, from its clockwise border on; never larger than their room. */
export function spiritRow(
  wheel: Wheel,
  branch: number,
  row: SpiritRow,
  styleOf: (place: number) => object = () => ({}),
) {
  const { at, colour, size = 24, slots = [20, 29], turn = 0 } = row;
  const names = row.names.slice(0, MOST_IN_ROW);
  const { to, width } = wheel.frame.sector(branch);
  const slot = width / names.length;
  const room = Math.min(at[1] * toRadians(slot) * (slots[1] / 30), at[0] - at[1]) * APART;
  for (const [place, name] of names.entries()) {
    const angle = to + turn - (slot * (slots[0] + slots[1] * place)) / 30;
    const style = { size: Math.min(size, room), colour, ...styleOf(place) };
    for (const [i, character] of [...name].slice(0, 2).entries())
      wheel.pen.write(character, polar(angle, at[i]), style);
  }
}

interface AgeRing {
  at: number;
  ticks: Span;
  size: number;
}

/** The ages of a life in their limits; the running one is red. Where cells are narrow, only some have room. */
export function ages(wheel: Wheel, { at, ticks, size }: AgeRing) {
  const { pen, colours } = wheel;
  const { cells, running } = ageCells(wheel);
  for (const { to } of cells) pen.spoke(to, ticks, wheel.line(1));
  const middleOf = ({ from, to }: AgeCell) => from + mod(to - from, 360) / 2;
  const current = cells.find(({ age }) => age === running);
  const taken = current ? [middleOf(current)] : [];
  const write = (age: number, angle: number, style: Partial<TextStyle>) =>
    pen.write(String(age), polar(angle, at), { size, colour: colours.number, turn: angle + 90, ...style });
  if (current) write(running, taken[0], { size: 18, colour: colours.redText, bold: true, rim: colours.ground.outer });
  for (const cell of cells) {
    const angle = middleOf(cell);
    const room = toDegrees((String(cell.age).length * size * 0.62 + 3) / at);
    if (taken.some((other) => Math.abs(mod(angle - other + 180, 360) - 180) < room)) continue;
    taken.push(angle);
    write(cell.age, angle, { pixels: [6, size] });
  }
}

interface AgeCell {
  age: number;
  from: number;
  to: number;
}

/** 虚岁 begin at one and change with the year, 周岁 at nought and with the birthday. */
function ageCells({ frame, model }: Wheel) {
  const { limits, settings } = model;
  const isNominal = settings.ageMode === 0;
  const life = frame.limitYears.reduce((sum, length) => sum + length, 0);
  const endOf = (age: number) => (isNominal ? age - limits.birthYearFraction : age + 1);
  const cells: AgeCell[] = [];
  for (let age = isNominal ? 1 : 0; endOf(age) <= life; age++) {
    cells.push({ age, from: frame.ageAngle(Math.max(endOf(age) - 1, 0)), to: frame.ageAngle(endOf(age)) });
  }
  return { cells, running: isNominal ? limits.nominalAge : Math.trunc(limits.age) };
}

/** The years in which the limits begin, outside on their borders. */
export function limitYears({ pen, frame, model, colours }: Wheel, at: number) {
  for (const [place, year] of model.limits.starts.entries()) {
    const angle = frame.limitBorder(place);
    const style = { size: 22, colour: colours.number, bold: true, turn: angle + 90 };
    pen.write(String(Math.trunc(year)), polar(angle, at), style);
  }
}

/** 大限: how far the limits have run. */
export function limitLine(wheel: Wheel, ...spans: Span[]) {
  if (!wheel.shows('大限标线')) return;
  const angle = wheel.frame.ageAngle(wheel.model.limits.age);
  for (const span of spans) wheel.pen.spoke(angle, span, wheel.line(3, wheel.colours.red));
}

/** Mansion, lord and degree of 命度 or 身度, and which of the two it is. */
export function centre(wheel: Wheel, { size = 24, mark }: { size?: number; mark?: string } = {}) {
  const { map, pen, colours, centresOnBody: isBody } = wheel;
  const [mansion, degree] = isBody ? [map.shendu.sdx, map.shendu.sdcs] : [map.mingdu.mdx, map.mingdu.mdcs];
  const style = { size, colour: colours.ink };
  const column = (text: string, x: number) => {
    const characters = [...text].slice(0, 3);
    const apart = size * 1.25;
    for (const [i, character] of characters.entries()) {
      pen.write(character, { x, y: (i - (characters.length - 1) / 2) * apart }, style);
    }
  };
  column(mansion + mansionLord(mansion), -size * 1.2);
  column(degree, 0);
  column(mark ?? (isBody ? '安身' : '立命'), size * 1.2);
}
