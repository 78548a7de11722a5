import { mod } from '../../calendar_core/core/numbers';

type Permission = { requestPermission?: () => Promise<string> };
/** Browsers on iPhones report the heading itself, others a counterclockwise rotation. */
type CompassReading = { alpha: number | null; webkitCompassHeading?: number };

/**
 * Reports where the device points, in degrees clockwise from magnetic north, whenever it turns;
 * undefined if it has no compass. Returns a function that stops it. Some browsers ask the user for
 * permission, and only after a tap.
 */
export async function watchHeading(onChange: (heading?: number) => void): Promise<() => void> {
  const sensor = globalThis.DeviceOrientationEvent as
    | (typeof DeviceOrientationEvent & Permission)
    | undefined;
  if (!sensor) {
    onChange();
    return () => {};
  }
  const permission = await sensor.requestPermission?.().catch(() => 'denied');
  if (permission === 'denied') throw new Error('请点击重试，并允许使用方向数据');
  const type =
    'ondeviceorientationabsolute' in window ? 'deviceorientationabsolute' : 'deviceorientation';
  const onOrientation = (event: Event) => onChange(headingOf(event as DeviceOrientationEvent));
  window.addEventListener(type, onOrientation);
  return () => window.removeEventListener(type, onOrientation);
}

/**
 * Returns the heading of the screen's upper edge. Sensors report that of the device, which is
 * another edge in landscape.
 */
export function headingOf(
  { webkitCompassHeading, alpha }: CompassReading,
  screenAngle = screen.orientation.angle,
) {
  const heading = webkitCompassHeading ?? (alpha === null ? undefined : 360 - alpha);
  return heading === undefined ? undefined : mod(heading + screenAngle, 360);
}
