import { mod } from '../../../calendar_core/core/numbers';
import type { BodyLongitudes } from '../../../calendar_core/ephemeris/ephemeris';
import type { AscendantMidheaven } from '../../../calendar_core/ephemeris/places';
import type { MansionPalaceDegree } from './chart_system';
import { isShown, type QizhengSettings } from './settings';
import { BODIES } from './tables';

interface PlacedBody {
  readonly name: string;
  /** Degrees. */
  readonly longitude: number;
}

/** A body, or a point shown like one, among the mansions and palaces. */
export interface ChartBody extends PlacedBody, MansionPalaceDegree {}

const OUTER_PLANETS = ['天', '海', '冥'];
/** Index of the offset that is added to all bodies. */
const COMMON_OFFSET = 11;

interface Sky extends AscendantMidheaven {
  readonly longitudes: BodyLongitudes;
}

/**
 * Returns the eleven bodies, then the enabled points. `shift` is subtracted from all longitudes.
 */
export function placeBodies(
  settings: QizhengSettings,
  { longitudes, ascendant, midheaven }: Sky,
  isNight: boolean,
  shift = 0,
): PlacedBody[] {
  const { starOffsets, luojiReversed } = settings;
  const base = longitudes.main.map((longitude, index) =>
    mod(longitude - shift + (starOffsets[index] ?? 0) + (starOffsets[COMMON_OFFSET] ?? 0), 360),
  );
  if (luojiReversed) [base[7], base[8]] = [base[8], base[7]];
  const bodies = base.map((longitude, index) => ({ name: BODIES[index], longitude }));
  const add = (name: string, longitude: number) => {
    bodies.push({ name, longitude: mod(longitude - shift, 360) });
  };

  if (isShown(settings, '月凌')) add('凌', longitudes.perigee);
  if (isShown(settings, '天海冥')) {
    for (const [index, longitude] of longitudes.outer.entries()) {
      add(OUTER_PLANETS[index], longitude);
    }
  }
  if (isShown(settings, '升顶')) {
    add('顶', midheaven);
    add('升', ascendant);
  }
  if (isShown(settings, '福点')) {
    const [sun, moon] = base;
    const isReversed = isNight && isShown(settings, '区分夜福点');
    add('福', ascendant + (isReversed ? sun - moon : moon - sun));
  }
  return bodies;
}
