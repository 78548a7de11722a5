import { expect, test } from 'vitest';
import { shadowPath } from './moon_image';

/** Returns where the shadow begins and ends on the equator of the disc, whose radius is 100. */
function shadowOnEquator(phase: number) {
  const arcs = [...shadowPath(phase).matchAll(/A([\d.]+) 100 0 0 ([01])/g)];
  const [outer, edge] = arcs.map(([, radius, isClockwise]) => ({
    radius: Number(radius),
    isClockwise: isClockwise === '1',
  }));
  const outerX = outer.isClockwise ? outer.radius : -outer.radius;
  const edgeX = edge.isClockwise ? -edge.radius : edge.radius;
  return [outerX, edgeX].sort((a, b) => a - b).map((x) => x + 0); // without -0
}

test.each([
  ['new', 0, [-100, 100]],
  ['a waxing crescent', 0.25, [-100, 50]],
  ['at its first quarter', 0.5, [-100, 0]],
  ['almost full', 0.75, [-100, -50]],
  ['full', 1, [100, 100]],
  ['waning', 1.25, [50, 100]],
  ['at its last quarter', 1.5, [0, 100]],
  ['a waning crescent', 1.75, [-50, 100]],
  ['new again', 2, [-100, 100]],
])(
  'shades the moon from the left while it is waxing, then from the right: %s',
  (_, phase, shadow) => {
    expect(shadowOnEquator(phase)).toEqual(shadow);
  },
);
