import type { QizhengSettings } from '../engine/settings';
import { drawCompassPlate } from './compass_plate';
import type { Pen } from './pen';
import { drawRenDunChart } from './rendun_chart';
import { drawRingChart } from './ring_chart';
import type { SkyPainters } from './sky_painters';
import { Wheel, type WheelRequest } from './wheel';

export const needsSky = ({ theme, asterismMode }: QizhengSettings) =>
  theme === '星官政余' || (theme === '壬遁七政' && asterismMode !== '无');

/**
 * Draws the wheel of a chart's theme, as notes of a `Pen`; `wheel_canvas.ts` shows them at any size, and `wheel_gestures.ts`
 * answers fingers. Until the painters of the sky are there, nothing is drawn in their place.
 */
export function drawWheel(request: WheelRequest, sky?: SkyPainters): Pen {
  const wheel = new Wheel(request);
  switch (wheel.chart.settings.theme) {
    case '天星择日':
      drawCompassPlate(wheel);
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
