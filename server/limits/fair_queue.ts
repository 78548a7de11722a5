import { setImmediate as nextRound } from 'node:timers/promises';

/**
 * On a busy server new connections never stop arriving, and all tasks of a queue would wait for
 * them for seconds.
 */
const MAX_ROUNDS = 20;
let connections = 0;

/** Counts a new connection for `acceptPendingConnections`. Must be called for each. */
export const countNewConnection = () => void connections++;

/**
 * Waits until the pending connections are accepted. Node accepts one in each round of its event
 * loop, the oldest first, so a client that opens a thousand at once would delay later ones by a
 * thousand tasks. Returns after `MAX_ROUNDS`, so that an endless flood doesn't stop the work.
 */
export async function acceptPendingConnections() {
  let before = -1;
  for (let round = 0; connections !== before && round < MAX_ROUNDS; round++) {
    before = connections;
    await nextRound();
  }
}

/**
 * A queue that runs a limited number of tasks at a time. Waiting clients take turns, however many
 * tasks each of them has.
 */
export class FairQueue {
  private running = 0;
  private readonly pending = new Map<string, (() => void)[]>();

  /** `pause` runs between tasks. The default, for long ones, accepts all pending connections. */
  constructor(
    private readonly concurrency: number,
    private readonly pause: () => Promise<unknown> = acceptPendingConnections,
  ) {}

  async run<Result>(client: string, task: () => Promise<Result>): Promise<Result> {
    const release = await this.acquire(client);
    try {
      return await task();
    } finally {
      void this.pause().then(release);
    }
  }

  /** Waits for a slot, and returns the function that releases it. */
  async acquire(client: string): Promise<() => void> {
    if (this.running < this.concurrency) this.running++;
    else await new Promise<void>((start) => this.queueOf(client).push(start));
    return () => this.next();
  }

  pendingCount = (client: string) => this.pending.get(client)?.length ?? 0;

  get isIdle() {
    return this.running === 0;
  }

  private queueOf(client: string) {
    const queue = this.pending.get(client) ?? [];
    this.pending.set(client, queue);
    return queue;
  }

  private next() {
    const [first] = this.pending;
    if (!first) {
      this.running--;
      return;
    }
    const [client, queue] = first;
    this.pending.delete(client);
    const start = queue.shift()!;
    if (queue.length) this.pending.set(client, queue); // behind all other clients
    start();
  }
}

/**
 * Connections are accepted between two rounds of the event loop, and the first round may end right
 * after the task.
 */
const longTextQueue = new FairQueue(1, () => nextRound().then(acceptPendingConnections));

/** In bytes or characters. Shorter texts are processed quickly, without yielding. */
export const LONG_TEXT_LENGTH = 50_000;

/** Yields to pending requests. Await it between the slow steps of processing a long text. */
export async function yieldToRequests(client: string | number, length = LONG_TEXT_LENGTH) {
  if (length >= LONG_TEXT_LENGTH) await longTextQueue.run(String(client), async () => {});
}
