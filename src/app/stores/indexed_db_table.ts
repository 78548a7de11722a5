import { evictCaches, isQuotaExceeded } from './storage_quota';

/** The browser's databases: people, charts and settings, and the images and recordings of notes. */
const DATABASES = ['lumivar', 'lumivar-media'] as const;

/** Deletes everything that is stored on this device. */
export async function deleteDatabases() {
  const remove = (name: string) =>
    new Promise((resolve) => {
      const request = indexedDB.deleteDatabase(name);
      request.onsuccess = request.onerror = resolve;
    });
  await Promise.all(DATABASES.map(remove));
}

type TableOperation<T> = (table: IDBObjectStore) => Promise<T>;

/**
 * A table of the browser's storage. Reconnects after the browser has closed the connection: when
 * the user clears the site's data, when a newer version of the application in another tab changes
 * the database, or while a phone has the page in the background.
 */
export class IndexedDbTable {
  private connection?: Promise<IDBDatabase>;

  constructor(
    private readonly database: (typeof DATABASES)[number],
    private readonly table: string,
  ) {}

  /**
   * Runs an operation in a transaction, and resolves to its result when that is committed. Nothing
   * is stored if the operation fails. On a full device, retries for as long as space can be freed.
   */
  async run<T>(mode: IDBTransactionMode, operation: TableOperation<T>): Promise<T> {
    try {
      return await this.attempt(mode, operation);
    } catch (error) {
      if (!isQuotaExceeded(error) || !(await evictCaches())) throw error;
      await this.close();
      return this.run(mode, operation);
    }
  }

  /** A failed write can leave the connection unusable. */
  private async close() {
    const connection = await this.connection?.catch(() => undefined);
    connection?.close();
    this.connection = undefined;
  }

  private async attempt<T>(mode: IDBTransactionMode, operation: TableOperation<T>): Promise<T> {
    const transaction = await this.beginTransaction(mode).catch(async () => {
      await this.close(); // not every browser reports that it has closed the connection
      return this.beginTransaction(mode);
    });
    const result = operation(transaction.objectStore(this.table));
    result.catch(() => transaction.abort());
    return new Promise((resolve, reject) => {
      transaction.oncomplete = () => resolve(result);
      // An operation that fails aborts the transaction without an error, and rejects itself.
      transaction.onabort = () => {
        if (transaction.error) reject(transaction.error);
        else resolve(result);
      };
    });
  }

  /**
   * Strict durability flushes writes to the disk before they are reported as stored. By default,
   * a power failure soon after one loses it, and Chromium can then lose all charts: it stores large
   * values in files of their own, and replaces the old file before the new one is on the disk.
   */
  private async beginTransaction(mode: IDBTransactionMode) {
    this.connection ??= this.open();
    return (await this.connection).transaction(this.table, mode, { durability: 'strict' });
  }

  private open(): Promise<IDBDatabase> {
    const resetConnection = () => {
      this.connection = undefined;
    };
    return new Promise((resolve, reject) => {
      const request = indexedDB.open(this.database, 1);
      request.onupgradeneeded = () => request.result.createObjectStore(this.table);
      request.onerror = () => {
        resetConnection();
        reject(request.error);
      };
      request.onsuccess = () => {
        const database = request.result;
        database.onclose = resetConnection;
        database.onversionchange = () => {
          database.close();
          resetConnection();
        };
        resolve(database);
      };
    });
  }
}

/**
 * Resolves to the result of a request. A failed one aborts the whole transaction, and nothing waits
 * for it any more.
 */
export const resultOf = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve) => {
    request.onsuccess = () => resolve(request.result);
  });
