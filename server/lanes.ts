import type { Context, MiddlewareHandler } from 'hono';
import { siteOf } from './backend/visitors';
import { Turns } from './turns';

const AT_ONCE = 8;

/** In milliseconds. Who takes longer waits for something else than the processor, such as the rest of what is sent. */
const LONGEST_TURN = 50;

/**
 * Works on few requests of a site at once, so that who sends thousands waits for himself, and others come between. The
 * clients within a site take turns.
 */
export function inLanes(clientOf: (c: Context) => string): MiddlewareHandler {
  const lanes = new Map<string, Turns>();
  return async (c, next) => {
    const client = clientOf(c);
    const site = siteOf(client);
    const lane = lanes.get(site) ?? new Turns(AT_ONCE);
    lanes.set(site, lane);
    const leave = await lane.enter(client);

    let isOver = false;
    const end = () => {
      if (!isOver) setImmediate(leaveLane); // after what others have sent meanwhile
      isOver = true;
    };
    function leaveLane() {
      leave();
      if (lane.isIdle) lanes.delete(site);
    }
    const timer = setTimeout(end, LONGEST_TURN);
    try {
      await next();
    } finally {
      clearTimeout(timer);
      end();
    }
  };
}
