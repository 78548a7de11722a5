import { getConnInfo } from '@hono/node-server/conninfo';
import type { Context } from 'hono';
import { log } from '../log';

/** Returns a client's address: the last one that the reverse proxy added, or the connection's. */
export function remoteAddressOf(c: Context, behindProxy?: boolean): string {
  const forwarded = c.req.header('X-Forwarded-For')?.split(',').at(-1)?.trim();
  if (forwarded && !behindProxy) warnAboutProxy();
  return ((behindProxy && forwarded) || getConnInfo(c).remote.address || '').replace(
    /^::ffff:/,
    '',
  );
}

let hasWarned = false;

function warnAboutProxy() {
  if (!hasWarned) {
    log(
      'Requests name their clients in X-Forwarded-For. If a server in front does, set BEHIND_PROXY=1.',
    );
  }
  hasWarned = true;
}
