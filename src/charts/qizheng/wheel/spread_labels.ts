import { mod } from '../../../calendar_core/core/numbers';

interface Group {
  count: number;
  /** The position of the group's members if labels had no width. */
  mean: number;
}

/**
 * Moves the labels of a ring apart until neighbors keep a gap, each as little as possible. The ring
 * is cut at its widest gap; then groups that would touch share their mean, in one pass. Angles are
 * in degrees, in the order of the input.
 */
export function spreadLabels(angles: readonly number[], gap: number): number[] {
  if (angles.length < 2) return [...angles];
  const order = angles
    .map((angle, i) => ({ angle: mod(angle, 360), i }))
    .sort((a, b) => a.angle - b.angle);
  const line = cutAtWidestGap(order);
  const room = Math.min(gap, 360 / line.length);

  const groups: Group[] = [];
  for (const [place, { angle }] of line.entries()) {
    let group: Group = { count: 1, mean: angle - place * room };
    let last = groups.at(-1);
    while (last && group.mean < last.mean) {
      groups.pop();
      const count = last.count + group.count;
      group = { count, mean: (last.mean * last.count + group.mean * group.count) / count };
      last = groups.at(-1);
    }
    groups.push(group);
  }

  const places = groups.flatMap(({ count, mean }) => new Array<number>(count).fill(mean));
  const spread = new Array<number>(angles.length);
  for (const [place, { i }] of line.entries()) spread[i] = places[place] + place * room;
  return spread;
}

/** Cuts the ring after its widest gap. Labels from there to 360 come first, at negative angles. */
function cutAtWidestGap<T extends { angle: number }>(ring: readonly T[]): T[] {
  const gapBefore = (i: number) =>
    mod(ring[i].angle - ring[mod(i - 1, ring.length)].angle, 360) || 360;
  const first = ring.reduce((widest, _, i) => (gapBefore(i) > gapBefore(widest) ? i : widest), 0);
  const before = ring
    .slice(first)
    .map((label) => ({ ...label, angle: first ? label.angle - 360 : label.angle }));
  return [...before, ...ring.slice(0, first)];
}
