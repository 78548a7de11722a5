/** Returns the remainder with the sign of the divisor: mod(-1, 12) is 11. */
export const mod = (value: number, count: number) => ((value % count) + count) % count;

/** Rounds half away from zero; `Math.round` rounds -2.5 to -2. */
export const round = (value: number) => Math.sign(value) * Math.round(Math.abs(value));

export const normalizeDegrees = (degrees: number) => mod(degrees, 360);

export const toRadians = (degrees: number) => (degrees * Math.PI) / 180;

const DEGREES_PER_RADIAN = 180 / Math.PI;
export const toDegrees = (radians: number) => radians * DEGREES_PER_RADIAN;

/** c0 + c1·x + c2·x² + … */
export const evaluatePolynomial = (coefficients: readonly number[], x: number) =>
  coefficients.reduceRight((sum, coefficient) => sum * x + coefficient, 0);

export const twoDigits = (value: number) => String(value).padStart(2, '0');
