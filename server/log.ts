/** One line for the person who runs the server: when, what and why. */
export const log = (line: string) => console.log(`${new Date().toISOString()} ${line}`);

/** Why something failed, with what lies behind it: "fetch failed" alone says nothing. */
export function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const { message, code, cause } = error as NodeJS.ErrnoException;
  return [message || code || error.name, ...(cause ? [reasonOf(cause)] : [])].join(': ');
}
