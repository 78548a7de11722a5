/** All that draws stars or the Earth. It is loaded with their large tables, and only where they are shown. */
export { drawAsterismPlate, drawEarth } from './heaven_and_earth';
export { drawSkyMap } from './sky_map';

export type SkyPainters = typeof import('./sky_painters');
