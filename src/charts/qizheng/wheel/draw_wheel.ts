import { type QizhengSettings, THEME } from '../engine/settings';
import { drawCompassPlate } from './compass_plate';
import type { Pen } from './pen';
import { drawRenDunChart } from './rendun_chart';
import { drawRingChart } from './ring_chart';
import { Wheel, type WheelRequest } from './wheel';

/** What draws stars, and with them the catalogue; loaded only where they are shown. */
export type SkyPainters = typeof import('./sky_painters');

export const needsSky = ({ theme, asterismMode }: QizhengSettings) =>
  theme === THEME.starOfficials || (theme === THEME.renDun && asterismMode > 0);

/** Notes down the wheel of a chart's theme. Until the painters of the sky are there, nothing is drawn in their place. */
export function drawWheel(request: WheelRequest, sky?: SkyPainters): Pen {
  const wheel = new Wheel(request);
  switch (wheel.chart.settings.theme) {
    case THEME.dateSelection:
      drawCompassPlate(wheel);
      break;
    case THEME.renDun:
      drawRenDunChart(wheel, sky);
      break;
    case THEME.starOfficials:
      sky?.drawSkyMap(wheel);
      break;
    default:
      drawRingChart(wheel);
  }
  return wheel.pen;
}
