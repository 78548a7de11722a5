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
    if (c.env?.incoming?.socket.destroyed) {
      // Requests of a client that keeps disconnecting would otherwise fill the memory.
      release();
      return c.json({ code: 408 }, 408); // only read by the AI consultant, which needs an error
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

/** Requests of one network that wait although their clients have disconnected. */
const MAX_ABANDONED = 2000;

/**
 * Rejects requests of a network with so many abandoned ones that they could fill the memory. Those
 * of connected clients don't count: thousands of students may share an address.
 */
export function limitAbandoned(
  clientOf: (c: Context) => string,
): MiddlewareHandler<{ Bindings: HttpBindings }> {
  const abandoned = new Map<string, number>();
  const addTo = (network: string, change: number) => {
    const count = (abandoned.get(network) ?? 0) + change;
    if (count) abandoned.set(network, count);
    else abandoned.delete(network);
  };
  return async (c, next) => {
    const { socket } = c.env.incoming;
    const network = networkOf(clientOf(c));
    if ((abandoned.get(network) ?? 0) >= MAX_ABANDONED) {
      return c.json({ code: 429, msg: BUSY_NETWORK_ERROR[1] }, 429);
    }
    let isAbandoned = false;
    const onClose = () => {
      isAbandoned = true;
      addTo(network, 1);
    };
    if (socket.destroyed) onClose();
    else socket.once('close', onClose);
    try {
      await next();
    } finally {
      socket.off('close', onClose);
      if (isAbandoned) addTo(network, -1);
    }
  };
}
