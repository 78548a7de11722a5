import { log } from '../log';
import { randomId } from '../random_id';
import { IndexedDbTable } from './indexed_db_table';

const PREFIX = 'local:';
const DAY = 24 * 60 * 60 * 1000;

/** Bytes, since some browsers can't store a `Blob` in private windows. Earlier versions stored one. */
type StoredFile = { addedAt: number } & ({ bytes: ArrayBuffer; type: string } | { file: Blob });

/** Stores images and recordings of notes and drafts on this device, under addresses that begin with "local:". */
class LocalMedia {
  private readonly files = new IndexedDbTable('lumivar-media', 'files');
  /** Files that the page has shown, with their URLs. They can still be sent if the device has lost them since. */
  private readonly shown = new Map<string, { file: Blob; url: string }>();
  /** Files that the device had no room for. They can be shown and sent while the page is open. */
  private readonly memoryOnly = new Map<string, Blob>();
  /** Files that are still being created. */
  private readonly pending = new Map<string, Promise<unknown>>();

  isLocal = (address: string) => address.startsWith(PREFIX);

  async add(file: Blob): Promise<string> {
    const address = PREFIX + randomId();
    await this.save(address, file);
    return address;
  }

  /**
   * Returns an address for a file that is still being created. Reads wait for the file, and the browser asks before it
   * closes the window.
   */
  addPending(file: Promise<Blob>): string {
    const address = PREFIX + randomId();
    const saved = file.then((blob) => this.save(address, blob)).catch((error) => log.warn('文件没有处理成功', error));
    this.pending.set(address, saved);
    window.addEventListener('beforeunload', preventUnload);
    void saved.then(() => {
      this.pending.delete(address);
      if (!this.pending.size) window.removeEventListener('beforeunload', preventUnload);
    });
    return address;
  }

  async whenReady(address: string) {
    await this.pending.get(address);
  }

  private async save(address: string, file: Blob) {
    try {
      await this.store(address, await file.arrayBuffer(), file.type);
      this.memoryOnly.delete(address);
    } catch (error) {
      log.warn('文件只保留到关闭页面前', error);
      this.memoryOnly.set(address, file);
    }
  }

  isInMemoryOnly = (address: string) => this.memoryOnly.has(address);

  private async store(address: string, bytes: ArrayBuffer, type: string) {
    const stored: StoredFile = { bytes, type, addedAt: Date.now() };
    await this.files.run('readwrite', (table) => table.put(stored, address));
  }

  async read(address: string): Promise<Blob | undefined> {
    await this.whenReady(address);
    if (this.memoryOnly.has(address)) return this.memoryOnly.get(address);
    const stored = await this.files.run<StoredFile | undefined>('readonly', (table) => table.get(address));
    if (!stored) return this.shown.get(address)?.file;
    return 'file' in stored ? stored.file : new Blob([stored.bytes], { type: stored.type });
  }

  /** Returns a URL from which the page can load a file, or undefined if this device doesn't have it. */
  async objectUrlOf(address: string): Promise<string | undefined> {
    const file = this.shown.has(address) ? undefined : await this.read(address);
    if (file && !this.shown.has(address)) this.shown.set(address, { file, url: URL.createObjectURL(file) });
    return this.shown.get(address)?.url;
  }

  /** Counts the files that a text refers to but this device lacks. Saves those in memory first, as there may be room by now. */
  async countMissing(text: string): Promise<number> {
    for (const address of findLocalMediaAddresses(text)) {
      await this.whenReady(address);
      const file = this.memoryOnly.get(address);
      if (file) await this.save(address, file);
    }
    const stored = new Set(await this.files.run('readonly', (table) => table.getAllKeys()));
    return new Set(findLocalMediaAddresses(text).filter((address) => !stored.has(address))).size;
  }

  /** Returns a file as a data URL, for exporting the notes that refer to it. */
  async export(address: string): Promise<string | undefined> {
    const file = await this.read(address);
    if (!file) return undefined;
    return new Promise((resolve, reject) => {
      const reader = new FileReader();
      reader.onload = () => resolve(reader.result as string);
      reader.onerror = () => reject(reader.error);
      reader.readAsDataURL(file);
    });
  }

  /** Restores an exported file under its address, unless the device still has it. */
  async import(address: string, dataUrl: string) {
    if (await this.read(address)) return;
    const [head, data] = dataUrl.split(';base64,');
    const binary = atob(data);
    const bytes = new Uint8Array(binary.length);
    for (let i = 0; i < binary.length; i++) bytes[i] = binary.charCodeAt(i); // `from` takes 50 times as long
    await this.store(address, bytes.buffer, head.replace('data:', ''));
  }

  /**
   * Deletes files that no text refers to. Keeps those that this page has shown and those of the last day, which may
   * belong to a text that the device had no room for.
   */
  async deleteUnused(texts: () => Promise<string[]>, now = Date.now()) {
    try {
      const addresses = (await this.files.run('readonly', (table) => table.getAllKeys())) as string[];
      const used = new Set(this.shown.keys());
      if (addresses.every((address) => used.has(address))) return; // there can be many texts
      for (const text of await texts()) for (const address of findLocalMediaAddresses(text)) used.add(address);
      for (const address of addresses.filter((address) => !used.has(address))) {
        const { addedAt } = await this.files.run<StoredFile>('readonly', (table) => table.get(address));
        if (now - addedAt > DAY) await this.files.run('readwrite', (table) => table.delete(address));
      }
    } catch (error) {
      log.warn('清理媒体文件失败', error);
    }
  }
}

const preventUnload = (event: Event) => event.preventDefault();

export const findLocalMediaAddresses = (text: string) => text.match(/local:[\w-]+/g) ?? [];

export const localMedia = new LocalMedia();
