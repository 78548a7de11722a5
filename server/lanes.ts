import type { Context, MiddlewareHandler } from 'hono';
import { siteOf } from './backend/visitors';
import { Lanes } from './turns';

const AT_ONCE = 8;

/** In milliseconds. Who takes longer waits for something else than the processor, such as the rest of what is sent. */
const LONGEST_TURN = 50;

/**
 * Works on few requests of a site at once, so that who sends thousands waits for himself, and others come between. The
 * clients within a site take turns.
 */
export function inLanes(clientOf: (c: Context) => string): MiddlewareHandler {
  const lanes = new Lanes(AT_ONCE);
  return async (c, next) => {
    const client = clientOf(c);
    const leave = await lanes.enter(siteOf(client), client);
    let isOver = false;
    const end = () => {
      if (!isOver) setImmediate(leave); // after what others have sent meanwhile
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
