import type { IncomingMessage } from 'node:http';
import type { HttpBindings } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { Lanes } from './lanes';
import { LONG } from './turns';

const AT_ONCE = 4;
const LONGEST_SILENCE = 60_000;

/** Lets few long bodies in at once from each sender: they take memory, and the processor while they arrive. */
export function fewBodies() {
  const lanes = new Lanes(AT_ONCE);
  return async (incoming: IncomingMessage, sender: string | number, take: () => Promise<void>) => {
    const { socket } = incoming; // gone once the body breaks off
    const leave = await lanes.enter(String(sender));
    socket.setTimeout(LONGEST_SILENCE); // a line that broke may say nothing, and others would wait for it
    // An answer that was given before sets how long the line may rest until its next request.
    incoming.once('close', () => socket.timeout === LONGEST_SILENCE && socket.setTimeout(0));
    await take().finally(leave);
  };
}

export function longBodies(
  senderOf: (c: Context) => string | Promise<number>,
): MiddlewareHandler<{ Bindings: HttpBindings }> {
  const inTurn = fewBodies();
  return async (c, next) => {
    const isLong = Number(c.req.header('Content-Length')) > LONG || c.req.header('Transfer-Encoding');
    return isLong ? inTurn(c.env.incoming, await senderOf(c), next) : next();
  };
}
