export type PreferenceValue = string | boolean | number | string[];

/** Where preferences outlive the page. `change` is atomic, also when other tabs write at the same time. */
export interface PreferenceStorage {
  readAll(): Promise<Map<string, PreferenceValue>>;
  read(key: string): Promise<PreferenceValue | undefined>;
  /** Reads the value, lets `next` make the new one (undefined removes it), writes and gives it back. */
  change(
    key: string,
    next: (old?: PreferenceValue) => PreferenceValue | undefined,
  ): Promise<PreferenceValue | undefined>;
}

export class MemoryStorage implements PreferenceStorage {
  constructor(readonly values = new Map<string, PreferenceValue>()) {}

  async readAll() {
    return new Map(this.values);
  }

  async read(key: string) {
    return this.values.get(key);
  }

  async change(key: string, next: (old?: PreferenceValue) => PreferenceValue | undefined) {
    const value = next(this.values.get(key));
    if (value === undefined) this.values.delete(key);
    else this.values.set(key, value);
    return value;
  }
}

const TABLE = 'preferences';

export class IndexedDbStorage implements PreferenceStorage {
  private constructor(private readonly database: IDBDatabase) {}

  static async open(name: string): Promise<IndexedDbStorage> {
    const request = indexedDB.open(name, 1);
    request.onupgradeneeded = () => request.result.createObjectStore(TABLE);
    const database = await resultOf(request);
    database.onversionchange = () => database.close(); // a newer version of the application waits for it in another tab
    return new IndexedDbStorage(database);
  }

  async readAll() {
    const table = this.database.transaction(TABLE).objectStore(TABLE);
    const [keys, values] = await Promise.all([resultOf(table.getAllKeys()), resultOf(table.getAll())]);
    return new Map(keys.map((key, i) => [String(key), values[i] as PreferenceValue]));
  }

  read(key: string): Promise<PreferenceValue | undefined> {
    return resultOf(this.database.transaction(TABLE).objectStore(TABLE).get(key));
  }

  change(key: string, next: (old?: PreferenceValue) => PreferenceValue | undefined) {
    return new Promise<PreferenceValue | undefined>((resolve, reject) => {
      const transaction = this.database.transaction(TABLE, 'readwrite');
      const table = transaction.objectStore(TABLE);
      let value: PreferenceValue | undefined;
      let failure: unknown;
      const reading = table.get(key);
      reading.onsuccess = () => {
        try {
          value = next(reading.result);
          if (value === undefined) table.delete(key);
          else table.put(value, key);
        } catch (error) {
          failure = error;
          transaction.abort();
        }
      };
      transaction.oncomplete = () => resolve(value);
      transaction.onabort = () => reject(failure ?? transaction.error);
    });
  }
}

function resultOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
