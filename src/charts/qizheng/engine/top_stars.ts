import type { ChartSystem, MansionPalaceDegree } from './chart_system';
import type { ChartLimits } from './limits';
import type { QizhengSettings } from './settings';
import { BODIES, palaceIndex } from './tables';

/**
 * 顶星: during a life the limit runs through the palaces (`limits.ts`). A body is a top star while
 * it is as far into its palace as the limit is into its own. Top stars are given by their indexes
 * in `BODIES`.
 */
export interface TopStarResult {
  /** Top stars among the bodies at birth, and among those of the second moment. */
  readonly birth: readonly number[];
  readonly second: readonly number[];
  /** Top stars by the heaven plate, which only one theme has. */
  readonly heavenPlate: readonly number[] | null;
}

interface TopStarRequest {
  readonly settings: QizhengSettings;
  readonly hours: number;
  readonly system: ChartSystem;
  readonly bodies: readonly MansionPalaceDegree[];
  readonly secondBodies: readonly MansionPalaceDegree[];
  readonly limits: ChartLimits;
}

export function computeTopStars(request: TopStarRequest): TopStarResult {
  const { settings, hours, system, bodies, secondBodies, limits } = request;
  const widths = system.palaceWidths;
  /** `share` is how much of its palace the limit has covered, against the degrees' direction. */
  const topStarsAt = (places: readonly MansionPalaceDegree[], share: number) =>
    BODIES.map((_, index) => index).filter((index) => {
      const width = widths[palaceIndex(places[index].palace)];
      const distance = Math.abs(1 - places[index].palaceDegree / width - share) * width;
      return distance <= settings.topStarOrb;
    });

  const share = limits.limitPalaceDegree / widths[limits.limitPalace];
  const birth = topStarsAt(bodies, share);
  const heavenPlateShare = () => {
    const plate = ((hours + 1) * 15 + bodies[0].palaceDegree) % 30;
    return ((limits.limitPalaceDegree - plate + 60) % 30) / 30;
  };
  const heavenPlate =
    settings.heavenPlateRotation === '天盘时辰转动'
      ? birth
      : topStarsAt(bodies, heavenPlateShare());
  return {
    birth,
    second: topStarsAt(secondBodies, share),
    heavenPlate: settings.theme === '壬遁七政' ? heavenPlate : null,
  };
}
