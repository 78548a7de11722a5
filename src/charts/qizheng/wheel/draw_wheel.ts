import type { QizhengSettings } from '../engine/settings';
import { drawCompassChart } from './compass_chart';
import type { Pen } from './pen';
import { drawRenDunChart } from './rendun_chart';
import { drawRingChart } from './ring_chart';
import type { SkyPainters } from './sky_painters';
import { WheelContext, type WheelRequest } from './wheel_context';

export const needsSky = ({ theme, asterismMode }: QizhengSettings) =>
  theme === '星官政余' || (theme === '壬遁七政' && asterismMode !== '无');

/**
 * Records the wheel of a chart's theme in a `Pen`. `wheel_renderer.ts` paints it at any size, and
 * `wheel_gestures.ts` handles gestures. Parts that need the painters of the sky are omitted until
 * those are loaded.
 */
export function drawWheel(request: WheelRequest, sky?: SkyPainters): Pen {
  const wheel = new WheelContext(request);
  switch (wheel.chart.settings.theme) {
    case '天星择日':
      drawCompassChart(wheel);
      break;
    case '壬遁七政':
      drawRenDunChart(wheel, sky);
      break;
    case '星官政余':
      sky?.drawSkyMap(wheel);
      break;
    default:
      drawRingChart(wheel);
  }
  return wheel.pen;
}
