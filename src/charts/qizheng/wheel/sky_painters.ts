/** Painters of the stars and the Earth. They are loaded lazily, since they include large tables. */
export { drawAsterismPlate, drawEarthMap } from './heaven_and_earth';
export { drawSkyMap } from './sky_map';

export type SkyPainters = typeof import('./sky_painters');
