/** All that draws stars or the Earth; loaded with their tables where they are shown. */
export { drawAsterismPlate, drawEarth } from './heaven_and_earth';
export { drawSkyMap } from './sky_map';
