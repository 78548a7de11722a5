import { setImmediate as nextRound } from 'node:timers/promises';

/** On a busy server new connections never end, and all who want the same work would wait with it for seconds. */
const MAX_ROUNDS = 20;
let connections = 0;

/** To be called for each new connection. */
export const countConnection = () => void connections++;

/**
 * Lets in what others have sent meanwhile. Node takes up one connection in each round of its loop, the oldest first, and
 * whoever opens a thousand at once would keep later ones waiting for a thousand pieces of work. A flood without end
 * doesn't stop the work.
 */
export async function acceptPendingConnections() {
  for (let [round, before] = [0, -1]; connections !== before && round < MAX_ROUNDS; round++) {
    before = connections;
    await nextRound();
  }
}

/** A queue from which a few pieces of work run at a time. Those who wait take turns, however many pieces each has. */
export class FairQueue {
  private running = 0;
  private readonly pending = new Map<string, (() => void)[]>();

  /** `pause` lies between two pieces of work. Long work lets in all who have connected by then. */
  constructor(
    private readonly concurrency: number,
    private readonly pause: () => Promise<unknown> = acceptPendingConnections,
  ) {}

  async run<Result>(client: string, work: () => Promise<Result>): Promise<Result> {
    const release = await this.acquire(client);
    try {
      return await work();
    } finally {
      void this.pause().then(release);
    }
  }

  /** Waits for a turn, and returns the function that ends it. */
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
    if (!first) return void this.running--;
    const [client, queue] = first;
    this.pending.delete(client);
    const start = queue.shift()!;
    if (queue.length) this.pending.set(client, queue); // behind all others
    start();
  }
}

/** What arrives is taken up between two rounds; the first may end right after the step before. */
const longTextQueue = new FairQueue(1, () => nextRound().then(acceptPendingConnections));

/** In bytes or characters. A step with less is quick. */
export const LONG_TEXT = 50_000;

/** To be awaited between the slow steps with a long text, so that the requests of others get in between. */
export async function yieldToOthers(client: string | number, length = LONG_TEXT) {
  if (length >= LONG_TEXT) await longTextQueue.run(String(client), async () => {});
}
