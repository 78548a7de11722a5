import { DELTA_T, deltaTFromRows } from '../core/sun_moon';

const CHART_DELTA_T = [...DELTA_T.filter(([from]) => from <= 2012), [2018, 69, 0.36, 0, 0], [2028]];

/** Returns terrestrial minus universal time in seconds. The calendar predicts it differently. */
function chartDeltaT(year: number) {
  if (year < 2028) return deltaTFromRows(CHART_DELTA_T, year);
  const parabola = 31 * ((year - 1820) / 100) ** 2 - 20;
  return year > 2128 ? parabola : parabola - (2128 - year) * 0.415184;
}

/** The same in days, `days` after J2000.0. */
export const yearCorrectionDays = (days: number) => chartDeltaT(2000 + days / 365.2425) / 86400;
