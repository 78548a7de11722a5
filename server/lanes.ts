import type { Context, MiddlewareHandler } from 'hono';
import { siteOf } from './limits';
import { Turns } from './turns';

/** Lets each do a few things at once, whatever others do. */
export class Lanes {
  private readonly lanes = new Map<string, Turns>();

  constructor(private readonly atOnce: number) {}

  /** Waits for a turn in a lane, whose users take turns, and gives what ends it; to end it twice does nothing. */
  async enter(name: string, who = ''): Promise<() => void> {
    const lane = this.lanes.get(name) ?? new Turns(this.atOnce);
    this.lanes.set(name, lane);
    const leave = await lane.enter(who);
    let hasLeft = false;
    return () => {
      if (hasLeft) return;
      hasLeft = true;
      leave();
      if (lane.isOver) this.lanes.delete(name);
    };
  }
}

/** Fewer than there are connections to PostgreSQL: others find one at once, also while it is slow. */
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
    const timer = setTimeout(leave, LONGEST_TURN);
    try {
      await next();
    } finally {
      clearTimeout(timer);
      leave();
    }
  };
}
