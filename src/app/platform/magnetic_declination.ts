import { magvar } from 'magvar';
import type { Position } from './geolocation';

/** How far magnetic north lies east of true north at a place, in degrees, by the world magnetic model. */
export const magneticDeclination = ({ latitude, longitude }: Position, when = new Date()): number =>
  magvar(latitude, longitude, 0, when);
