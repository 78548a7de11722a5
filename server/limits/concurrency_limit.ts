import { performance } from 'node:perf_hooks';
import type { HttpBindings } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { acceptPendingConnections, FairQueue } from './fair_queue';
import { BUSY_NETWORK_ERROR, networkOf } from './limits';

/**
 * Limits the concurrency for each key, such as a user or network. Tasks of one key never wait for
 * those of another.
 */
export class KeyedSemaphore {
  private readonly queues = new Map<string, FairQueue>();

  constructor(private readonly concurrency: number) {}

  /**
   * Waits for a slot of a key, and returns the function that releases it; calling that twice is
   * safe. Clients that wait for the same key take turns: `client` identifies them.
   */
  async acquire(key: string, client = ''): Promise<() => void> {
    const queue = this.queues.get(key) ?? new FairQueue(this.concurrency);
    this.queues.set(key, queue);
    const release = await queue.acquire(client);
    let isReleased = false;
    return () => {
      if (isReleased) return;
      isReleased = true;
      release();
      if (queue.isIdle) this.queues.delete(key);
    };
  }
}

/**
 * Less than the number of connections to PostgreSQL, so that one network never takes all of them.
 */
const MAX_CONCURRENT = 8;

/**
 * A request that only waits, for another host or a slow client, releases its slot: when the server
 * has been idle for `MAX_IDLE_MS` since it began, or on a busy server after `MAX_SLOT_MS` at the
 * latest.
 */
const MAX_IDLE_MS = 30;
const MAX_SLOT_MS = 1000;

/**
 * Limits the concurrent requests of each network, and starts them one by one: a client that sends
 * thousands waits for its own requests, and delays no other network. The clients of a network take
 * turns.
 */
export function limitConcurrency(
  clientOf: (c: Context) => string,
): MiddlewareHandler<{ Bindings: Partial<HttpBindings> }> {
  const running = new KeyedSemaphore(MAX_CONCURRENT);
  const starting = new KeyedSemaphore(1);
  return async (c, next) => {
    const client = clientOf(c);
    const network = networkOf(client);
    const release = await running.acquire(network, client);
    if (c.env?.outgoing?.destroyed) {
      // Requests of a client that keeps disconnecting would otherwise fill the memory.
      release();
      return c.body(null);
    }
    const releaseStart = await starting.acquire(network, client);
    // So that requests of other networks don't wait for this one.
    await acceptPendingConnections().then(releaseStart);
    const utilization = performance.eventLoopUtilization();
    const start = performance.now();
    const timer = setInterval(() => {
      const wasIdle = performance.eventLoopUtilization(utilization).idle >= MAX_IDLE_MS;
      if (wasIdle || performance.now() - start >= MAX_SLOT_MS) release();
    }, MAX_IDLE_MS);
    try {
      await next();
    } finally {
      clearInterval(timer);
      release();
    }
  };
}

/**
 * More than the connections of a network: beyond this, most of its clients have disconnected, but
 * their requests still wait for each other.
 */
const MAX_UNFINISHED = 2000;

/** Rejects requests of a network with so many unfinished ones that they could fill the memory. */
export function limitUnfinished(clientOf: (c: Context) => string): MiddlewareHandler {
  const unfinished = new Map<string, number>();
  return async (c, next) => {
    const network = networkOf(clientOf(c));
    const count = unfinished.get(network) ?? 0;
    if (count >= MAX_UNFINISHED) return c.json({ code: 429, msg: BUSY_NETWORK_ERROR[1] }, 429);
    unfinished.set(network, count + 1);
    try {
      await next();
    } finally {
      const rest = unfinished.get(network)! - 1;
      if (rest) unfinished.set(network, rest);
      else unfinished.delete(network);
    }
  };
}
