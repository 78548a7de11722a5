/** How far the clock of the database is ahead of this machine's, in milliseconds. */
let ahead = 0;

/**
 * What the server dates by, in milliseconds. Copies of it that share a PostgreSQL database go by the clock of that, so
 * that one on a machine whose clock is wrong neither ends sessions nor opens limits. What only lasts a while is measured
 * by `performance.now`, which nobody sets.
 */
export const present = () => Date.now() + ahead;

export const presentText = () => new Date(present()).toISOString();

export function setPresent(time: number) {
  ahead = time - Date.now();
}
