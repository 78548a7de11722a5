import { config } from './config';

/** Logs diagnostics if the debug switch is on. Never pass tokens, birth data or notes. */
export const log = {
  info: (line: string) => config.debug && console.info(line),
  warn: (line: string, error?: unknown) => config.debug && console.warn(line, describeError(error)),
};

function describeError(error: unknown): string {
  if (error === undefined) return '';
  return error instanceof Error ? `${error.name}: ${error.message}` : String(error);
}
