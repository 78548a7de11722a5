/**
 * Time of the database when `performance.now()` was 0. Undefined with SQLite, which has no clock of
 * its own.
 */
let origin: number | undefined;

/**
 * Returns the current time in milliseconds. Servers that share a PostgreSQL database use its clock,
 * so that a wrong clock on one machine, or its correction, neither ends sessions nor lifts rate
 * limits. Measure durations by `performance.now()`, which such corrections don't affect.
 */
export const now = () =>
  origin === undefined ? Date.now() : Math.floor(origin + performance.now());

export const nowIso = () => new Date(now()).toISOString();

export function setDatabaseTime(time: number) {
  origin = time - performance.now();
}
