import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { CompiledQuery } from 'kysely';

/**
 * Source code of the worker. In a file, it could be missing when it is first used: by then, an
 * update or a rollback may have replaced the sources of a running server.
 */
const WORKER_SOURCE = `
  const { parentPort, workerData } = require('node:worker_threads');
  const file = require('better-sqlite3')(workerData, { readonly: true });
  parentPort.on('message', ({ sql, parameters }) => {
    parentPort.postMessage(file.prepare(sql).all(parameters));
  });
`;

/**
 * Reads from a SQLite file in a worker thread. Queries that may take long would block every request
 * in the main thread.
 */
export class BackgroundReader {
  private worker?: Worker;

  constructor(private readonly path: string) {}

  /** Runs a query. Callers wait for the result before they send the next one. */
  async read<Row>({ sql, parameters }: CompiledQuery<Row>): Promise<Row[]> {
    this.worker ??= new Worker(WORKER_SOURCE, { eval: true, workerData: this.path });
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
