import { drawRingChart } from './ring_chart';
import { Wheel, type WheelRequest } from './ring_steps';

export function drawWheel(request: WheelRequest) {
  const wheel = new Wheel(request);
  drawRingChart(wheel);
  return wheel.pen;
}
