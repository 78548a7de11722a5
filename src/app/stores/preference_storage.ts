import { IndexedDbTable, resultOf } from './indexed_db_table';

export type PreferenceValue = string | boolean | number | string[];

/** Key prefix of values that are many or large and only read when they are needed. */
export const LAZY_PREFIX = '~';

/** Reads and changes stored values within a transaction. */
export interface PreferenceTransaction {
  get(key: string): Promise<PreferenceValue | undefined>;
  getByPrefix(prefix: string): Promise<Map<string, PreferenceValue>>;
  getKeysByPrefix(prefix: string): Promise<string[]>;
  /** Replaces the value; undefined deletes it. */
  put(key: string, value?: PreferenceValue): void;
}

export interface PreferenceStorage {
  /** Returns the values whose key sorts before `before`, or all. */
  readAll(before?: string): Promise<Map<string, PreferenceValue>>;
  read(key: string): Promise<PreferenceValue | undefined>;
  /** Replaces the value; undefined deletes it. */
  write(key: string, value?: PreferenceValue): Promise<void>;
  /**
   * Runs a callback atomically: everything that it puts is stored, or nothing, and no other tab
   * interferes. It may only await stored values, and may run more than once.
   */
  transaction<T>(callback: (values: PreferenceTransaction) => Promise<T>): Promise<T>;
}

export class MemoryStorage implements PreferenceStorage {
  private queue: Promise<unknown> = Promise.resolve();

  constructor(readonly values = new Map<string, PreferenceValue>()) {}

  async readAll(before?: string) {
    return new Map([...this.values].filter(([key]) => !before || key < before));
  }

  async read(key: string) {
    return this.values.get(key);
  }

  async write(key: string, value?: PreferenceValue) {
    if (value === undefined) this.values.delete(key);
    else this.values.set(key, value);
  }

  transaction<T>(callback: (values: PreferenceTransaction) => Promise<T>): Promise<T> {
    const result = this.queue.then(() => this.execute(callback));
    this.queue = result.catch(() => {});
    return result;
  }

  private async execute<T>(callback: (values: PreferenceTransaction) => Promise<T>): Promise<T> {
    const values = new Map(this.values);
    const written = new Set<string>();
    const getKeysByPrefix = async (prefix: string) =>
      [...values.keys()].filter((key) => key.startsWith(prefix));
    const result = await callback({
      get: async (key) => values.get(key),
      getByPrefix: async (prefix) =>
        new Map(
          (await getKeysByPrefix(prefix)).map((key) => [key, values.get(key) as PreferenceValue]),
        ),
      getKeysByPrefix,
      put(key, value) {
        written.add(key);
        if (value === undefined) values.delete(key);
        else values.set(key, value);
      },
    });
    for (const key of written) await this.write(key, values.get(key));
    return result;
  }
}

export class IndexedDbStorage implements PreferenceStorage {
  private readonly table = new IndexedDbTable('lumivar', 'preferences');

  readAll(before?: string) {
    const range = before === undefined ? undefined : IDBKeyRange.upperBound(before, true);
    return this.table.run('readonly', (table) => readRange(table, range));
  }

  read(key: string) {
    return this.table.run<PreferenceValue | undefined>('readonly', (table) =>
      resultOf(table.get(key)),
    );
  }

  write(key: string, value?: PreferenceValue) {
    return this.table.run('readwrite', async (table) => {
      valuesOf(table).put(key, value);
      table.transaction.commit(); // persists the value even if the page is closed immediately
    });
  }

  transaction<T>(callback: (values: PreferenceTransaction) => Promise<T>): Promise<T> {
    return this.table.run('readwrite', (table) => callback(valuesOf(table)));
  }
}

const valuesOf = (table: IDBObjectStore): PreferenceTransaction => ({
  get: (key) => resultOf(table.get(key)),
  getByPrefix: (prefix) => readRange(table, rangeOf(prefix)),
  getKeysByPrefix: async (prefix) =>
    (await resultOf(table.getAllKeys(rangeOf(prefix)))).map(String),
  put: (key, value) => {
    if (value === undefined) table.delete(key);
    else table.put(value, key);
  },
});

const rangeOf = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}\uffff`);

async function readRange(
  table: IDBObjectStore,
  range?: IDBKeyRange,
): Promise<Map<string, PreferenceValue>> {
  const [keys, values] = await Promise.all([
    resultOf(table.getAllKeys(range)),
    resultOf(table.getAll(range)),
  ]);
  return new Map(keys.map((key, i) => [String(key), values[i]]));
}
