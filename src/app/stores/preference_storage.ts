import { DeviceTable } from './device_table';

export type PreferenceValue = string | boolean | number | string[];

/** Where preferences outlive the page. `change` is atomic, also when other tabs write at the same time. */
export interface PreferenceStorage {
  readAll(): Promise<Map<string, PreferenceValue>>;
  read(key: string): Promise<PreferenceValue | undefined>;
  /** Replaces the value; undefined removes it. */
  write(key: string, value?: PreferenceValue): Promise<void>;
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

  async write(key: string, value?: PreferenceValue) {
    if (value === undefined) this.values.delete(key);
    else this.values.set(key, value);
  }

  async change(key: string, next: (old?: PreferenceValue) => PreferenceValue | undefined) {
    const value = next(this.values.get(key));
    await this.write(key, value);
    return value;
  }
}

export class IndexedDbStorage implements PreferenceStorage {
  private readonly table = new DeviceTable('lumivar', 'preferences');

  async readAll() {
    let keys: IDBRequest<IDBValidKey[]>;
    const values = await this.table.run<PreferenceValue[]>('readonly', (table) => {
      keys = table.getAllKeys();
      return table.getAll();
    });
    return new Map(keys!.result.map((key, i) => [String(key), values[i]]));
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

  async change(key: string, next: (old?: PreferenceValue) => PreferenceValue | undefined) {
    let value: PreferenceValue | undefined;
    let failure: unknown;
    const write = (table: IDBObjectStore, old?: PreferenceValue) => {
      try {
        value = next(old);
        if (value === undefined) table.delete(key);
        else table.put(value, key);
      } catch (error) {
        failure = error;
        table.transaction.abort();
      }
    };
    try {
      await this.table.run('readwrite', (table) => {
        const reading: IDBRequest<PreferenceValue | undefined> = table.get(key);
        reading.onsuccess = () => write(table, reading.result);
        return reading;
      });
    } catch (error) {
      throw failure ?? error;
    }
    return value;
  }
}
