import { config } from './config';

/** Diagnostic lines for developers. Silent unless the debug switch is on; never hand it tokens, birth data or notes. */
export const log = {
  info: (line: string) => config.debug && console.info(line),
  warn: (line: string, error?: unknown) => config.debug && console.warn(line, describeError(error)),
};

function describeError(error: unknown): string {
  if (error === undefined) return '';
  return error instanceof Error ? `${error.name}: ${error.message}` : String(error);
}
