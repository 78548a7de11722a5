import type { Context, MiddlewareHandler } from 'hono';
import { siteOf } from './limits';
import { Lanes } from './turns';

const AT_ONCE = 8;

/** In milliseconds. Who takes longer waits for something else than the processor, such as the rest of what is sent. */
const LONGEST_TURN = 50;

/**
 * Works on few requests of a site at once and begins one after another, so that who sends thousands waits for himself,
 * and others come between. The clients within a site take turns.
 */
export function inLanes(clientOf: (c: Context) => string): MiddlewareHandler {
  const [running, beginning] = [new Lanes(AT_ONCE), new Lanes(1)];
  return async (c, next) => {
    const client = clientOf(c);
    const site = siteOf(client);
    const leave = await running.enter(site, client);
    setImmediate(await beginning.enter(site, client));
    let isOver = false;
    const end = () => {
      if (!isOver) leave();
      isOver = true;
    };
    const timer = setTimeout(end, LONGEST_TURN);
    try {
      await next();
    } finally {
      clearTimeout(timer);
      end();
    }
  };
}
