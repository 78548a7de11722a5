import type { SkyPlace } from '../star_catalogue';
import { type NumberRange, type Pen, type Point, polar } from './pen';

/** Colors of stars, of the lines between them, and of names by kind. */
export interface SkyStyle {
  star: string;
  glow: string;
  figure: string;
  background: string;
  names: Readonly<Record<SkyNameKind, string>>;
}

/** The three walls, the mansions, the other asterisms, single stars. */
export type SkyNameKind = 'wall' | 'mansion' | 'asterism' | 'star';

/** The projection of the sky around the pole onto a wheel. */
export interface SkyProjection {
  pen: Pen;
  style: SkyStyle;
  /** Radius of the equator, and radius up to which stars are shown. */
  equator: number;
  edge: number;
  /** A ring that covers the stars, in which none is named. */
  covered?: NumberRange;
  /** Rotation in degrees, before mirroring. */
  turn: number;
  mirror?: boolean;
}

/** Ascensions run counterclockwise, as in the sky above. */
export const projectAscension = ({ turn, mirror }: SkyProjection, ascension: number) =>
  mirror ? ascension - turn : turn - ascension;

export const projectPlace = (
  projection: SkyProjection,
  { ascension, declination }: SkyPlace,
): Point =>
  polar(projectAscension(projection, ascension), ((90 - declination) / 90) * projection.equator);

export const isWithinRadius = ({ x, y }: Point, radius: number) => Math.hypot(x, y) < radius;
