import { drawCompassPlate } from './compass_plate';
import type { Pen } from './pen';
import { drawRenDunChart } from './rendun_chart';
import { drawRingChart } from './ring_chart';
import { Wheel, type WheelRequest } from './ring_steps';

/** In the order of the themes. */
const PAINTERS = [drawRingChart, drawCompassPlate, drawRenDunChart, drawRingChart];

export function drawWheel(request: WheelRequest): Pen {
  const wheel = new Wheel(request);
  PAINTERS[wheel.model.settings.theme](wheel);
  return wheel.pen;
}
