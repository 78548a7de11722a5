import { magvar } from 'magvar';
import type { Position } from './geolocation';

/**
 * Returns how far magnetic north is east of true north at a position, in degrees, by the World
 * Magnetic Model.
 */
export const magneticDeclination = ({ latitude, longitude }: Position, when = new Date()): number =>
  magvar(latitude, longitude, 0, when);
