import { mod } from '../../../calendar_core/core/numbers';
import type { BodyLongitudes } from '../../../calendar_core/ephemeris/chart_moment';
import type { AscendantPoint } from '../../../calendar_core/ephemeris/places';
import { displayFlag, type QizhengSettings } from './settings';
import { BODIES } from './tables';

export interface PlacedBody {
  readonly name: string;
  /** Degrees. */
  readonly longitude: number;
}

export interface ChartBodyPlacement {
  /** Degrees of 日 月 水 金 火 木 土 计 罗 孛 炁. */
  readonly base: readonly number[];
  /** The same, then the optional points that are switched on. */
  readonly displayed: readonly PlacedBody[];
}

const OUTER_PLANETS = ['天', '海', '冥'];
/** Position of the offset that is added to all bodies. */
const COMMON_OFFSET = 11;

/** `shift` is taken off everything that the sky shows. */
export function placeBodies(
  settings: QizhengSettings,
  sky: BodyLongitudes,
  { first: ascendant, second: midheaven }: AscendantPoint,
  isNight: boolean,
  shift = 0,
): ChartBodyPlacement {
  const { starOffsets, luojiReversed } = settings;
  const base = sky.main.map((longitude, index) =>
    mod(longitude - shift + (starOffsets[index] ?? 0) + (starOffsets[COMMON_OFFSET] ?? 0), 360),
  );
  if (luojiReversed) [base[7], base[8]] = [base[8], base[7]];
  const displayed = base.map((longitude, index) => ({ name: BODIES[index], longitude }));
  const add = (name: string, longitude: number) => {
    displayed.push({ name, longitude: mod(longitude - shift, 360) });
  };

  if (displayFlag(settings, '32')) add('凌', sky.perigee);
  if (displayFlag(settings, '0'))
    for (const [index, longitude] of sky.outer.entries()) add(OUTER_PLANETS[index], longitude);
  if (displayFlag(settings, '1')) {
    add('顶', midheaven);
    add('升', ascendant);
  }
  if (displayFlag(settings, '2')) {
    const arc = base[1] - base[0];
    add('福', ascendant + (isNight && displayFlag(settings, '3') ? -arc : arc));
  }
  return { base, displayed };
}
