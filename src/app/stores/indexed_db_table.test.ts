import { beforeEach, expect, test, vi } from 'vitest';
import { IndexedDbTable } from './indexed_db_table';

/** Set while the device has no room for a write. */
let isFull = false;
let databases: FakeDatabase[] = [];
let durability: IDBTransactionDurability | undefined;

class FakeTransaction {
  error?: Error;
  oncomplete = () => {};
  onabort = () => {};
  private readonly timer = setTimeout(() => {
    if (!isFull) return this.oncomplete();
    this.error = new DOMException('', 'QuotaExceededError');
    this.onabort();
  });

  objectStore = () => ({});

  abort() {
    clearTimeout(this.timer);
    this.onabort();
  }
}

class FakeDatabase {
  isClosed = false;
  onclose = () => {};
  onversionchange = () => {};

  transaction(_table: string, _mode: string, options?: IDBTransactionOptions) {
    if (this.isClosed) throw new DOMException('', 'InvalidStateError');
    durability = options?.durability;
    return new FakeTransaction();
  }

  close() {
    this.isClosed = true;
  }
}

beforeEach(() => {
  [isFull, databases] = [false, []];
  vi.stubGlobal('indexedDB', {
    open() {
      const request = { result: new FakeDatabase(), onsuccess: () => {} };
      databases.push(request.result);
      queueMicrotask(() => request.onsuccess());
      return request;
    },
  });
});

const table = () => new IndexedDbTable('lumivar', 'preferences');

test('connects again after the browser has closed the connection, whether or not it says so', async () => {
  const preferences = table();
  const read = () => preferences.run('readonly', async () => databases.length);
  expect([await read(), await read()]).toEqual([1, 1]);
  databases[0].close();
  databases[0].onclose();
  expect(await read()).toBe(2);
  databases[1].onversionchange(); // another tab deletes the database, and waits for this one
  expect([databases[1].isClosed, await read()]).toEqual([true, 3]);
  databases[2].close();
  expect([await read(), await read()]).toEqual([4, 4]);
});

test('frees space on a full device and stores the value then, or reports that there is none', async () => {
  const names = ['used', 'version'];
  const free = async (name: string) => {
    names.splice(names.indexOf(name), 1);
    isFull = names.length > 0;
    return true;
  };
  vi.stubGlobal('caches', { keys: async () => [...names], delete: free });
  const write = vi.fn(async () => 'stored');
  isFull = true;
  expect([await table().run('readwrite', write), write.mock.calls.length, names]).toEqual([
    'stored',
    3,
    [],
  ]);
  isFull = true;
  await expect(table().run('readwrite', write)).rejects.toMatchObject({
    name: 'QuotaExceededError',
  });
});

test('reports a value as stored only when a power failure can no longer lose it', async () => {
  await table().run('readwrite', async () => {});
  expect(durability).toBe('strict');
});

test('stores nothing if the operation fails, and reports its error', async () => {
  const abort = vi.spyOn(FakeTransaction.prototype, 'abort');
  await expect(
    table().run('readwrite', () => Promise.reject(new TypeError('corrupt'))),
  ).rejects.toThrow('corrupt');
  expect(abort).toHaveBeenCalledOnce();
});
