import { mod } from '../../calendar_core/core/numbers';

type Permission = { requestPermission?: () => Promise<string> };
type CompassEvent = DeviceOrientationEvent & { webkitCompassHeading?: number };

/**
 * Tells which way the device points, in degrees clockwise from magnetic north, whenever it turns; nothing when the
 * device has no compass. Gives back what ends it. Some browsers ask the user first, and only after a tap.
 */
export async function followHeading(hear: (heading?: number) => void): Promise<() => void> {
  const sensor = globalThis.DeviceOrientationEvent as (typeof DeviceOrientationEvent & Permission) | undefined;
  if (!sensor) {
    hear();
    return () => {};
  }
  const answer = await sensor.requestPermission?.().catch(() => 'denied');
  if (answer === 'denied') throw new Error('请点击重试，并允许使用方向数据');
  const type = 'ondeviceorientationabsolute' in window ? 'deviceorientationabsolute' : 'deviceorientation';
  const follow = (event: Event) => hear(headingOf(event as CompassEvent));
  window.addEventListener(type, follow);
  return () => window.removeEventListener(type, follow);
}

function headingOf({ webkitCompassHeading, alpha }: CompassEvent): number | undefined {
  if (webkitCompassHeading !== undefined) return webkitCompassHeading;
  return alpha === null ? undefined : mod(360 - alpha + screen.orientation.angle, 360);
}
