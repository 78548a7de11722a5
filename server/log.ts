const REPEAT_INTERVAL_MS = 10_000;
const lastLogged = new Map<string, number>();

/**
 * Prints a line for the operator, with the time. Skips repetitions: in an outage, thousands of
 * requests fail alike.
 */
export function log(line: string) {
  const now = performance.now();
  if (now - (lastLogged.get(line) ?? -REPEAT_INTERVAL_MS) < REPEAT_INTERVAL_MS) return;
  if (lastLogged.size > 100) lastLogged.clear();
  lastLogged.set(line, now);
  console.log(`${new Date().toISOString()} ${line}`);
}

/**
 * Returns the message of an error with those of its causes: "fetch failed" alone explains nothing.
 */
export function describeError(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const { message, code, cause } = error as NodeJS.ErrnoException;
  const text = message || code || error.name;
  return cause ? `${text}: ${describeError(cause)}` : text;
}
