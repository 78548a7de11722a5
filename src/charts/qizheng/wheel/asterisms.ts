import { toRadians } from '../../../calendar_core/core/numbers';
import type { ProjectedGroup } from '../star_catalogue';
import type { Pen, Point, Span, TextStyle } from './pen';

/** Colours of stars, the lines between them, and names by their weight. */
export interface SkyLook {
  star: string;
  glow: string;
  figure: string;
  ground: string;
  names: Readonly<Record<NameWeight, string>>;
}

/** The three walls, the mansions, the other asterisms, single stars. */
export type NameWeight = 'wall' | 'mansion' | 'asterism' | 'star';

/** A sky around the pole, as it lies on a wheel. */
export interface SkyField {
  pen: Pen;
  look: SkyLook;
  /** Radius of the equator, and how far stars are seen. */
  equator: number;
  edge: number;
  /** A ring over the stars, in which none is named. */
  covered?: Span;
  /** Degrees by which it is turned. */
  turn: number;
}

/** The equator of the star catalogue. */
const CATALOGUE_EQUATOR = 600;

export function placeIn({ equator, turn }: Pick<SkyField, 'equator' | 'turn'>, { x, y }: Point): Point {
  const scale = equator / CATALOGUE_EQUATOR;
  const [sine, cosine] = [Math.sin(toRadians(turn)) * scale, Math.cos(toRadians(turn)) * scale];
  return { x: x * cosine - y * sine, y: x * sine + y * cosine };
}

export const isWithin = ({ x, y }: Point, radius: number) => Math.hypot(x, y) < radius;

export function drawStars(field: SkyField, groups: readonly ProjectedGroup[]) {
  const { pen, look, edge } = field;
  for (const { points } of groups) {
    const stars = points.flatMap(({ entry, point }) =>
      entry.mag === undefined ? [] : [{ magnitude: entry.mag, at: placeIn(field, point) }],
    );
    for (const [i, { at, magnitude }] of stars.entries()) {
      if (!isWithin(at, edge)) continue;
      const next = stars[i + 1]?.at;
      if (next && isWithin(next, edge)) pen.line([at, next], { colour: look.figure, width: 1 });
      const radius = Math.max(0.8, 3.3 - magnitude * 0.5);
      if (magnitude < 2.5) pen.dot(at, radius * 2.2, look.glow);
      pen.dot(at, radius, look.star);
    }
  }
}

/** Names keep their size and give way to those written before. */
export const nameStyle = (size: number, colour: string, rim: string): TextStyle => ({
  ...{ size, colour, rim },
  pixels: [size, size],
  isSteady: true,
});

const SIZES: Readonly<Record<NameWeight, number>> = { wall: 13, mansion: 13, asterism: 11, star: 10 };
/** Names half under the rim can't be read. */
const FROM_EDGE = 18;

export function writeNames(field: SkyField, groups: readonly ProjectedGroup[], weights: readonly NameWeight[]) {
  const { pen, look, edge, covered = [edge, edge] } = field;
  const names = namesOf(groups);
  const isFree = (at: Point) =>
    isWithin(at, covered[0] - FROM_EDGE) || (isWithin(at, edge - FROM_EDGE) && !isWithin(at, covered[1] + FROM_EDGE));
  for (const weight of weights) {
    const style = { ...nameStyle(SIZES[weight], look.names[weight], look.ground), bold: SIZES[weight] > 12 };
    for (const { text, point } of names[weight]) {
      const at = placeIn(field, point);
      if (isFree(at)) pen.write(text, at, style);
    }
  }
}

interface Name {
  text: string;
  point: Point;
}

const brightnessOf = ({ points }: ProjectedGroup) => Math.min(...points.map(({ entry }) => entry.mag ?? 9));

/** Asterisms by their brightest star. */
function namesOf(groups: readonly ProjectedGroup[]): Record<NameWeight, Name[]> {
  const asterisms = groups
    .filter(({ group }) => group.shape === 'circle')
    .sort((one, other) => brightnessOf(one) - brightnessOf(other));
  const nameOf = ({ points }: ProjectedGroup) =>
    points.filter(({ entry }) => entry.key === 'name').map(({ entry, point }) => ({ text: entry.text, point }));
  const free = (shape: string) =>
    groups
      .filter(({ group }) => group.shape === shape)
      .flatMap(({ points }) => points.map(({ entry, point }) => ({ text: entry.text, point })));
  return {
    wall: free('rect').filter(({ text }) => text.length > 1), // single characters only repeat them
    mansion: asterisms.filter(({ isMansion }) => isMansion).flatMap(nameOf),
    asterism: asterisms.filter(({ isMansion }) => !isMansion).flatMap(nameOf),
    star: free('plain'),
  };
}
