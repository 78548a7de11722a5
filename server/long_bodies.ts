import type { HttpBindings } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { Lanes } from './lanes';

const LONG = 50_000;
const AT_ONCE = 4;
const LONGEST_SILENCE = 30_000;

interface Stay {
  /** Who waits for whom. */
  whose: (c: Context) => string | Promise<string>;
  /** Until it is answered, since it stays in memory, or only until all of it is there. */
  until: 'answered' | 'arrived';
}

/** Lets few long bodies in at once from each sender: they take memory, and the processor while they arrive. */
export function longBodies({ whose, until }: Stay): MiddlewareHandler<{ Bindings: HttpBindings }> {
  const lanes = new Lanes(AT_ONCE);
  return async (c, next) => {
    const isLong = Number(c.req.header('Content-Length')) > LONG || c.req.header('Transfer-Encoding');
    if (!isLong) return next();
    const leave = await lanes.enter(await whose(c));
    const { incoming } = c.env;
    incoming.setTimeout(LONGEST_SILENCE); // a line that broke may say nothing, and others would wait for it
    const arrival = new Promise<void>((arrived) => {
      incoming.once('close', () => {
        incoming.setTimeout(0);
        arrived();
      });
    });
    const answer = next();
    void (until === 'arrived' ? Promise.race([arrival, answer]) : answer).then(leave, leave);
    await answer;
  };
}
