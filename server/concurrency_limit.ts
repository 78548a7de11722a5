import { performance } from 'node:perf_hooks';
import type { Context, MiddlewareHandler } from 'hono';
import { acceptPendingConnections, FairQueue } from './fair_queue';
import { siteOf } from './limits';

/** Lets each user or network do a few things at once. The rest waits in a queue of its own, and delays nobody else. */
export class KeyedSemaphore {
  private readonly queues = new Map<string, FairQueue>();

  constructor(private readonly concurrency: number) {}

  /**
   * Waits until the lane of this name has room, and returns the function that makes room again; to call it twice does
   * no harm. Where several clients wait in one lane, they take turns: `client` tells them apart.
   */
  async acquire(name: string, client = ''): Promise<() => void> {
    const queue = this.queues.get(name) ?? new FairQueue(this.concurrency);
    this.queues.set(name, queue);
    const release = await queue.acquire(client);
    let isReleased = false;
    return () => {
      if (isReleased) return;
      isReleased = true;
      release();
      if (queue.isIdle) this.queues.delete(name);
    };
  }
}

/** Fewer than there are connections to PostgreSQL, so that one network never takes all of them. */
const MAX_CONCURRENT = 8;

/**
 * In milliseconds. A request that only waits, for another host or a slow client, gives up its place to the next one. It is
 * taken to wait when the server has rested for so long since it began; on a busy server, after the second time at the latest.
 */
const [MAX_IDLE_MS, MAX_TURN_MS] = [30, 1000];

/**
 * Works on few requests of a network at once, and begins them one by one: whoever sends thousands waits behind their
 * own, and nobody else does. The clients within a network take turns.
 */
export function limitConcurrency(clientOf: (c: Context) => string): MiddlewareHandler {
  const [running, starting] = [new KeyedSemaphore(MAX_CONCURRENT), new KeyedSemaphore(1)];
  return async (c, next) => {
    const client = clientOf(c);
    const site = siteOf(client);
    const release = await running.acquire(site, client);
    const releaseStart = await starting.acquire(site, client);
    await acceptPendingConnections().then(releaseStart); // others who have sent something by now don't wait behind this network
    const [work, start] = [performance.eventLoopUtilization(), performance.now()];
    const timer = setInterval(() => {
      const hasRested = performance.eventLoopUtilization(work).idle >= MAX_IDLE_MS;
      if (hasRested || performance.now() - start >= MAX_TURN_MS) release();
    }, MAX_IDLE_MS);
    try {
      await next();
    } finally {
      clearInterval(timer);
      release();
    }
  };
}
