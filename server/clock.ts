/** What the clock of the database showed as `performance.now` was 0; unset with SQLite, which has none of its own. */
let origin: number | undefined;

/**
 * What the server dates by, in milliseconds. Copies of it that share a PostgreSQL database go by the clock of that, so
 * that one on a machine whose clock is wrong, or is put right, neither ends sessions nor opens limits. What only lasts a
 * while is measured by `performance.now`, which nobody sets.
 */
export const now = () => (origin === undefined ? Date.now() : Math.floor(origin + performance.now()));

export const nowIso = () => new Date(now()).toISOString();

export function setClock(time: number) {
  origin = time - performance.now();
}
