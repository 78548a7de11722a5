import { mod } from '../core/numbers';

// The days of a Tibetan month by the Phugpa system. A lunar day ends when the moon has gained
// another thirtieth of a circle on the sun. A civil day has the number of the lunar day that ends
// in it: if two end in one civil day, the first number is skipped; if none ends, a number is
// repeated.
//
// Months are numbered continuously; the twelfth of 1950 is 294. All fractions share one
// denominator, so that the floor is exact.

const dayParts = 102_317_040;

// Equations of moon and sun, in sixtieths of a day, at equal steps of the anomaly.
const moonEquation = [0, 5, 10, 15, 19, 22, 24, 25, 24, 22, 19, 15, 10, 5];
const sunEquation = [0, 6, 10, 11, 10, 6];

/** Returns the day number on which lunar day `day` (0 to 30) of a month ends. */
export function lunarDayEndDayNumber(month: number, day: number) {
  const mean = (5457 * 2 + month * 167_025 * 2 + day * 11_135) * (dayParts / 11_312);
  const moonAnomaly = 1741 + month * 253 + day * 126; // in 3528ths of a turn, 126 to a step
  // In 4824ths of a turn, 402 to a step.
  const sunAnomaly = 749 * 6 + month * 65 * 6 + day * 13 - 4824 / 4;
  const moon = equation(moonEquation, moonAnomaly, 126) * (dayParts / (126 * 60));
  const sun = equation(sunEquation, sunAnomaly, 402) * (dayParts / (402 * 60));
  return 2_424_972 + Math.floor((mean + moon - sun) / dayParts);
}

/** Returns skipped days as negative, doubled ones as positive numbers, in the order of the days. */
export function dayCorrectionsOfMonth(month: number): number[] {
  const corrections: number[] = [];
  for (let day = 1, previous = lunarDayEndDayNumber(month, 0); day <= 30; day++) {
    const end = lunarDayEndDayNumber(month, day);
    if (end === previous) corrections.push(-day);
    if (end === previous + 2) corrections.push(day);
    previous = end;
  }
  return corrections;
}

/**
 * Interpolates a table of half a turn; in the other half the values are negative. The result is in
 * units of 1/step.
 */
function equation(table: number[], anomaly: number, step: number) {
  const half = table.length;
  const turn = half * 2 * step;
  const place = mod(anomaly, turn);
  const index = Math.floor(place / step);
  const value = (i: number) => (i % (2 * half) < half ? table[i % half] : -table[i % half]);
  return value(index) * step + (value(index + 1) - value(index)) * (place % step);
}
