const QUIET_FOR = 10_000;
const lately = new Map<string, number>();

/** One line for the person who runs the server: when, what and why. In an outage a thousand requests fail alike. */
export function log(line: string) {
  const now = performance.now();
  if (now - (lately.get(line) ?? -QUIET_FOR) < QUIET_FOR) return;
  if (lately.size > 100) lately.clear();
  lately.set(line, now);
  console.log(`${new Date().toISOString()} ${line}`);
}

/** Why something failed, with what lies behind it: "fetch failed" alone says nothing. */
export function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const { message, code, cause } = error as NodeJS.ErrnoException;
  return [message || code || error.name, ...(cause ? [reasonOf(cause)] : [])].join(': ');
}
