import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { CompiledQuery } from 'kysely';

/**
 * A running server loads it on first use, when an update may already have replaced the sources. So
 * it can't move.
 */
const WORKER_PATH = './server/search_worker.mjs';

/**
 * Reads from a SQLite file in a worker thread. Queries that may take long would block every request
 * in the main thread.
 */
export class BackgroundReader {
  private worker?: Worker;

  constructor(private readonly path: string) {}

  /** Runs a query. Callers wait for the result before they send the next one. */
  async read<Row>({ sql, parameters }: CompiledQuery<Row>): Promise<Row[]> {
    this.worker ??= new Worker(WORKER_PATH, { workerData: this.path });
    try {
      this.worker.postMessage({ sql, parameters });
      const [rows] = await once(this.worker, 'message');
      return rows;
    } catch (error) {
      this.worker = undefined; // it ended with the error
      throw error;
    }
  }

  async close() {
    await this.worker?.terminate();
  }
}
