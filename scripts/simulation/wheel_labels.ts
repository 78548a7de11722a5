/**
 * Draws random charts in every theme and lists labels that overlap or are cut off, at the sizes of
 * a phone and a desktop.
 *   npx tsx scripts/simulation/wheel_labels.ts [charts of each theme] [theme]
 */
import { fileURLToPath } from 'node:url';
import { LocalDateTime } from '../../src/calendar_core/core/local_date_time';
import { toRadians } from '../../src/calendar_core/core/numbers';
import { computeQizhengChart } from '../../src/charts/qizheng/engine/compute';
import {
  DEFAULT_QIZHENG_SETTINGS,
  type QizhengSettings,
} from '../../src/charts/qizheng/engine/settings';
import { drawWheel } from '../../src/charts/qizheng/wheel/draw_wheel';
import { fitLabels, textWidth } from '../../src/charts/qizheng/wheel/fit_labels';
import { type Label, type Pen, type Point, WHEEL_SIZE } from '../../src/charts/qizheng/wheel/pen';
import * as sky from '../../src/charts/qizheng/wheel/sky_painters';

type Theme = QizhengSettings['theme'];
export const THEMES: readonly Theme[] = ['七政四余', '天星择日', '壬遁七政', '星官政余'];

const SIDES = [390, 800];
/** Fraction of its em square that a character fills. */
const INK = 0.9;

/**
 * Shared by the whole module and never reset, so a chart depends on how many draws came before it.
 * Adding or reordering a call of `random` changes the charts that follow.
 */
let seed = 1;
/**
 * Multiplicative generator modulo the prime 2147483647. Starting from 1 it never reaches 0, and
 * the product stays below 2^53, so it is exact. Returns a whole number from 0 to `limit` - 1: the
 * first seed, 48271, gives 11 for a limit of 95, hence the year 1941.
 */
function random(limit: number) {
  seed = (seed * 48271) % 2147483647;
  return seed % limit;
}

/** Draws a random chart, if `hasAll` with all optional items. */
function drawRandom(theme: Theme, hasAll: boolean) {
  // Days stop at 28 so that the date exists in every month.
  const birthMoment = LocalDateTime.of(
    1930 + random(95),
    1 + random(12),
    1 + random(28),
    random(24),
    random(60),
  );
  const isComparing = random(2) === 1;
  // The offset, at most 29999 days, is drawn only for a comparison; otherwise both moments are the
  // same.
  const secondMoment = isComparing ? birthMoment.plusDays(random(30000)) : birthMoment;
  const items = {
    0: true,
    1: true,
    2: true,
    9: true,
    11: true,
    12: true,
    20: true,
    23: true,
    24: true,
    30: true,
    32: true,
  };
  const displayItems = { ...DEFAULT_QIZHENG_SETTINGS.displayItems, ...(hasAll ? items : {}) };
  const settings = {
    ...DEFAULT_QIZHENG_SETTINGS,
    theme,
    displayItems,
    layoutDirection: (['午未左右', '子午上下'] as const)[random(2)],
    asterismMode: (['无', '星官'] as const)[random(2)],
  };
  const owner = {
    gender: random(2) ? '男' : '女',
    latitude: 20 + random(30),
    longitude: 90 + random(40),
    city: '北京市',
  };
  const chart = computeQizhengChart({
    ...owner,
    useTrueSolarTime: false,
    birthMoment,
    secondMoment,
    settings,
  });
  return drawWheel(
    {
      chart,
      owner,
      showsSecondMoment: isComparing && (theme === '七政四余' || theme === '壬遁七政'),
      dark: false,
    },
    sky,
  );
}

interface Box {
  label: Label;
  /**
   * In order around the box, so that neighbors in the list share an edge; `overlap` takes its axes
   * from them.
   */
  corners: Point[];
  /**
   * Upper bound of the distance from the label's anchor to a corner, for a cheap first test.
   */
  reach: number;
  /** Half the width plus half the height. */
  round: number;
}

/** Lists labels that overlap or are cut off. */
function findUnreadable(pen: Pen, side: number): string[] {
  const view = { side, zoom: 1 };
  // Labels of all layers are pooled, so that overlaps between layers are found too.
  const boxes = pen.layers.flatMap((layer) => fitLabels(layer, view).labels.map(boxOf));
  const found: string[] = [];
  for (const [i, one] of boxes.entries()) {
    if (one.corners.some(isOutside)) found.push(`cut off: ${describeLabel(one)}`);
    // Starts after `i`, so each pair is tested once and no box against itself.
    for (const other of boxes.slice(i + 1)) {
      if (overlap(one, other)) found.push(describePair(one, other));
    }
  }
  return found;
}

/**
 * The wheel is a square centered on the origin; a corner exactly on its border counts as inside.
 */
const isOutside = ({ x, y }: Point) => Math.max(Math.abs(x), Math.abs(y)) > WHEEL_SIZE / 2;

const ringOf = ({ x, y }: Point) => Math.round(Math.hypot(x, y));
/**
 * Leaves out the text and keeps the kind and the rounded radius, so that similar faults in
 * different charts add up under one key in `unreadableLabels`.
 */
function describeLabel({ label }: Box) {
  let kind = label.text.length > 1 ? 'word' : 'character';
  if (/\d/.test(label.text)) kind = 'number';
  return `${kind} at ${ringOf(label)}`;
}
/**
 * Sorted, so that a pair reads the same whichever label comes first.
 */
const describePair = (one: Box, other: Box) =>
  [describeLabel(one), describeLabel(other)].sort().join(', ');

const heightOf = (text: string) => {
  if (text > '\u2e80') return INK;
  return /\d/.test(text) ? 0.74 : 0.5;
};

function boxOf(label: Label): Box {
  const { size } = label;
  const halfWidth = (textWidth(label.text) * size * INK) / 2;
  const halfHeight = (size * heightOf(label.text)) / 2;
  // The anchor is the left edge, the right edge or, for other alignments, the middle. With a half
  // width of 9, a left-aligned box runs from 0 to 18 along the text.
  const shift = { left: halfWidth, right: -halfWidth }[label.align as string] ?? 0;
  const angle = toRadians(label.turn ?? 0);
  const corners = [
    [-1, -1],
    [1, -1],
    [1, 1],
    [-1, 1],
  ].map(([x, y]) => {
    // The shift is applied before the rotation, so the box turns about its anchor, not its middle.
    const along = x * halfWidth + shift;
    const down = y * halfHeight;
    return {
      x: label.x + along * Math.cos(angle) - down * Math.sin(angle),
      y: label.y + along * Math.sin(angle) + down * Math.cos(angle),
    };
  });
  return {
    label,
    corners,
    reach: Math.hypot(halfWidth, halfHeight) + Math.abs(shift),
    round: halfWidth + halfHeight,
  };
}

/**
 * Length counts UTF-16 units, so a character outside the basic plane has 2.
 */
const isCharacter = ({ label }: Box) => label.text.length <= 2 && label.turn === undefined;
const roundness = 0.89;

/**
 * Applies the separating axis theorem. Upright characters leave the corners of their boxes empty.
 */
function overlap(one: Box, other: Box) {
  const x = Math.abs(one.label.x - other.label.x);
  const y = Math.abs(one.label.y - other.label.y);
  if (Math.hypot(x, y) > one.reach + other.reach) return false;
  // Two centered characters with half sides of 4.5 have `round` 9 each, which makes the limit 0.89
  // × 18 = 16.02. At offsets of 8.5 and 8.5 their boxes overlap, but 17 exceeds the limit and the
  // pair passes.
  if (isCharacter(one) && isCharacter(other) && x + y > roundness * (one.round + other.round)) {
    return false;
  }
  // Opposite edges of a rectangle are parallel, so two adjacent edges of each box give all the
  // axes needed. The boxes overlap only if their projections do on all four.
  return [one, other].every(({ corners }) =>
    [0, 1].every((side) => {
      const from = corners[side];
      const to = corners[side + 1];
      const along = ({ x, y }: Point) => x * (to.x - from.x) + y * (to.y - from.y);
      const a = one.corners.map(along);
      const b = other.corners.map(along);
      // Strict comparisons, so boxes that merely touch do not overlap.
      return Math.max(...a) > Math.min(...b) && Math.max(...b) > Math.min(...a);
    }),
  );
}

/**
 * Returns what makes labels unreadable in random charts of a theme, with the number of occurrences.
 */
export function unreadableLabels(theme: Theme, charts: number) {
  const found = new Map<string, number>();
  for (let chart = 0; chart < charts; chart++) {
    // Odd charts show all optional items, even ones the defaults. Both sizes measure the same
    // drawing.
    const pen = drawRandom(theme, chart % 2 === 1);
    for (const side of SIDES) {
      for (const one of findUnreadable(pen, side)) {
        found.set(`${side} ${one}`, (found.get(`${side} ${one}`) ?? 0) + 1);
      }
    }
  }
  return found;
}

// Runs only when started as a script, not when the test imports the module.
if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const [charts = '200', onlyTheme] = process.argv.slice(2);
  for (const theme of onlyTheme ? [onlyTheme as Theme] : THEMES) {
    const found = [...unreadableLabels(theme, Number(charts))].sort((a, b) => b[1] - a[1]);
    // Counts everything found, although only the 25 most frequent are printed.
    const total = found.reduce((sum, [, times]) => sum + times, 0);
    console.log(`${theme}: ${total} unreadable labels or pairs in ${charts} charts`);
    for (const [one, times] of found.slice(0, 25)) console.log(`  ${times} × ${one}`);
  }
}
