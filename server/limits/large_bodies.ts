import type { IncomingMessage } from 'node:http';
import type { HttpBindings } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { KeyedSemaphore } from './concurrency_limit';
import { LONG_TEXT_LENGTH } from './fair_queue';

const MAX_CONCURRENT = 4;
const INACTIVITY_TIMEOUT_MS = 60_000;

/**
 * Limits how many large bodies each sender uploads at once: they take memory, and CPU time while
 * they arrive.
 */
export function createBodyQueue() {
  const semaphore = new KeyedSemaphore(MAX_CONCURRENT);
  return async (
    incoming: IncomingMessage,
    sender: string | number,
    receive: () => Promise<unknown>,
  ) => {
    const { socket } = incoming; // unavailable after an abort
    const release = await semaphore.acquire(String(sender));
    // A lost connection may never close, and would occupy its slot.
    socket.setTimeout(INACTIVITY_TIMEOUT_MS);
    // If a response was sent before, it has already set the keep-alive timeout.
    incoming.once('close', () => {
      if (socket.timeout === INACTIVITY_TIMEOUT_MS) socket.setTimeout(0);
    });
    await receive().finally(release);
  };
}

/** Applies the queue to the large bodies of all requests. */
export function limitLargeBodies(
  senderOf: (c: Context) => string | Promise<number>,
): MiddlewareHandler<{ Bindings: HttpBindings }> {
  const queueBody = createBodyQueue();
  return async (c, next) => {
    const isLarge =
      Number(c.req.header('Content-Length')) > LONG_TEXT_LENGTH ||
      c.req.header('Transfer-Encoding');
    return isLarge ? queueBody(c.env.incoming, await senderOf(c), next) : next();
  };
}
