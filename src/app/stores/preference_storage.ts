import { IndexedDbTable } from './indexed_db_table';

export type PreferenceValue = string | boolean | number | string[];

/** Values whose key begins so are many or large, and are read only when they are needed. */
export const LAZY_PREFIX = '~';

/** What is stored, as one step sees and changes it. */
export interface PreferenceTransaction {
  get(key: string): Promise<PreferenceValue | undefined>;
  /** All whose key begins so. */
  getByPrefix(prefix: string): Promise<Map<string, PreferenceValue>>;
  getKeysByPrefix(prefix: string): Promise<string[]>;
  /** Replaces the value; undefined removes it. */
  put(key: string, value?: PreferenceValue): void;
}

/** Where preferences outlive the page. */
export interface PreferenceStorage {
  /** All whose key comes before this one; without it all. */
  readAll(before?: string): Promise<Map<string, PreferenceValue>>;
  read(key: string): Promise<PreferenceValue | undefined>;
  /** Replaces the value; undefined removes it. */
  write(key: string, value?: PreferenceValue): Promise<void>;
  /**
   * Takes a step that no other tab can come between: all that it puts is kept, or nothing. It may wait for stored
   * values only, and can be taken again.
   */
  transaction<T>(step: (values: PreferenceTransaction) => Promise<T>): Promise<T>;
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

  transaction<T>(step: (values: PreferenceTransaction) => Promise<T>): Promise<T> {
    const taken = this.queue.then(() => this.execute(step));
    this.queue = taken.catch(() => {});
    return taken;
  }

  private async execute<T>(step: (values: PreferenceTransaction) => Promise<T>): Promise<T> {
    const values = new Map(this.values);
    const written = new Set<string>();
    const getKeysByPrefix = async (prefix: string) => [...values.keys()].filter((key) => key.startsWith(prefix));
    const result = await step({
      get: async (key) => values.get(key),
      getByPrefix: async (prefix) =>
        new Map((await getKeysByPrefix(prefix)).map((key) => [key, values.get(key) as PreferenceValue])),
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

  async readAll(before?: string) {
    const range = before === undefined ? undefined : IDBKeyRange.upperBound(before, true);
    let reading: Promise<Map<string, PreferenceValue>>;
    await this.table.run('readonly', (table) => {
      reading = readRange(table, range);
      return NOTHING;
    });
    return reading!;
  }

  read(key: string) {
    return this.table.run<PreferenceValue | undefined>('readonly', (table) => table.get(key));
  }

  async write(key: string, value?: PreferenceValue) {
    await this.table.run<unknown>('readwrite', (table) => {
      const writing = value === undefined ? table.delete(key) : table.put(value, key);
      table.transaction.commit(); // so that it is kept even when the page is left at once
      return writing;
    });
  }

  async transaction<T>(step: (values: PreferenceTransaction) => Promise<T>): Promise<T> {
    let taken: Promise<T>;
    let failure: unknown;
    try {
      await this.table.run('readwrite', (table) => {
        taken = step(valuesOf(table));
        taken.catch((error) => {
          failure = error;
          table.transaction.abort();
        });
        return NOTHING;
      });
    } catch (error) {
      throw failure ?? error;
    }
    return taken!;
  }
}

const NOTHING = { result: undefined };

const valuesOf = (table: IDBObjectStore): PreferenceTransaction => ({
  get: (key) => resultOf(table.get(key)),
  getByPrefix: (prefix) => readRange(table, rangeOf(prefix)),
  getKeysByPrefix: async (prefix) => (await resultOf(table.getAllKeys(rangeOf(prefix)))).map(String),
  put: (key, value) => void (value === undefined ? table.delete(key) : table.put(value, key)),
});

const rangeOf = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}\uffff`);

async function readRange(table: IDBObjectStore, range?: IDBKeyRange): Promise<Map<string, PreferenceValue>> {
  const [keys, values] = await Promise.all([resultOf(table.getAllKeys(range)), resultOf(table.getAll(range))]);
  return new Map(keys.map((key, i) => [String(key), values[i]]));
}

/** A request that fails ends its whole step, and nobody waits for its result any more. */
const resultOf = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve) => {
    request.onsuccess = () => resolve(request.result);
  });
