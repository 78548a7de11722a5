import { evictCaches, isQuotaExceeded } from './storage_quota';

/** The databases of the browser that hold people, charts and settings, and the pictures and recordings of notes. */
const DATABASES = ['lumivar', 'lumivar-media'] as const;

/** Removes all that the application keeps on this device. */
export async function deleteDatabases() {
  const remove = (name: string) =>
    new Promise((done) => {
      const request = indexedDB.deleteDatabase(name);
      request.onsuccess = request.onerror = done;
    });
  await Promise.all(DATABASES.map(remove));
}

type TableOperation<T> = (table: IDBObjectStore) => { result: T };

/**
 * One table of the browser's storage. The browser closes it when the user clears the site's data, when a newer version
 * of the application in another tab changes it, or while a phone has the page in the background; the next step opens it
 * again.
 */
export class IndexedDbTable {
  private connection?: Promise<IDBDatabase>;

  constructor(
    private readonly database: (typeof DATABASES)[number],
    private readonly table: string,
  ) {}

  /**
   * Completes when what `step` does to the table is kept, with the result of the request that it gives back. On a full
   * device it is taken again for as long as room can be made.
   */
  async run<T>(mode: IDBTransactionMode, step: TableOperation<T>): Promise<T> {
    try {
      return await this.attempt(mode, step);
    } catch (error) {
      if (!isQuotaExceeded(error) || !(await evictCaches())) throw error;
      await this.close();
      return this.run(mode, step);
    }
  }

  /** A failed write can leave the connection unusable. */
  private async close() {
    const connection = await this.connection?.catch(() => undefined);
    connection?.close();
    this.connection = undefined;
  }

  private async attempt<T>(mode: IDBTransactionMode, step: TableOperation<T>): Promise<T> {
    const transaction = await this.beginTransaction(mode).catch(async () => {
      await this.close(); // not every browser tells that it has closed the table
      return this.beginTransaction(mode);
    });
    const request = step(transaction.objectStore(this.table));
    return new Promise((resolve, reject) => {
      transaction.oncomplete = () => resolve(request.result);
      transaction.onabort = () => reject(transaction.error);
    });
  }

  private async beginTransaction(mode: IDBTransactionMode) {
    this.connection ??= this.open();
    return (await this.connection).transaction(this.table, mode);
  }

  private open(): Promise<IDBDatabase> {
    const forget = () => {
      this.connection = undefined;
    };
    return new Promise((resolve, reject) => {
      const request = indexedDB.open(this.database, 1);
      request.onupgradeneeded = () => request.result.createObjectStore(this.table);
      request.onerror = () => {
        forget();
        reject(request.error);
      };
      request.onsuccess = () => {
        const database = request.result;
        database.onclose = forget;
        database.onversionchange = () => {
          database.close();
          forget();
        };
        resolve(database);
      };
    });
  }
}
