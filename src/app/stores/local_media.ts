import { log } from '../log';
import { DeviceTable } from './device_table';

const PREFIX = 'local:';
const DAY = 24 * 60 * 60 * 1000;

interface StoredFile {
  file: Blob;
  addedAt: number;
}

/** Pictures and recordings of notes and drafts. They stay on this device, under addresses that begin with "local:". */
class LocalMedia {
  private readonly files = new DeviceTable('lumivar-media', 'files');
  private readonly urls = new Map<string, Promise<string | undefined>>();

  isLocal = (address: string) => address.startsWith(PREFIX);

  async add(file: Blob): Promise<string> {
    const address = PREFIX + newName();
    const stored: StoredFile = { file, addedAt: Date.now() };
    await this.files.run('readwrite', (table) => table.put(stored, address));
    return address;
  }

  async read(address: string): Promise<Blob | undefined> {
    const stored = await this.files.run<StoredFile | undefined>('readonly', (table) => table.get(address));
    return stored?.file;
  }

  /** Where the page can load a file from; nothing when this device doesn't have it. */
  urlOf(address: string): Promise<string | undefined> {
    const known = this.urls.get(address);
    if (known) return known;
    const url = this.read(address).then((file) => file && URL.createObjectURL(file));
    this.urls.set(address, url);
    return url;
  }

  /** A file as text, to go along with a copy of the notes that name it. */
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

  /** Brings an exported file back under its address, unless the device still has it. */
  async import(address: string, dataUrl: string) {
    if (await this.read(address)) return;
    const [head, data] = dataUrl.split(';base64,');
    const bytes = Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0));
    const stored: StoredFile = { file: new Blob([bytes], { type: head.replace('data:', '') }), addedAt: Date.now() };
    await this.files.run('readwrite', (table) => table.put(stored, address));
    this.urls.delete(address);
  }

  /** Removes the files that no text names any more. Those of the last day may belong to a text not saved yet. */
  async removeUnused(texts: Iterable<string>, now = Date.now()) {
    try {
      const addresses = (await this.files.run('readonly', (table) => table.getAllKeys())) as string[];
      const used = new Set<string>();
      for (const text of texts) for (const address of localAddresses(text)) used.add(address);
      for (const address of addresses.filter((address) => !used.has(address))) {
        const { addedAt } = await this.files.run<StoredFile>('readonly', (table) => table.get(address));
        if (now - addedAt > DAY) await this.files.run('readwrite', (table) => table.delete(address));
      }
    } catch (error) {
      log.warn('清理媒体文件失败', error);
    }
  }
}

/** The files on this device that a text names. */
export const localAddresses = (text: string) => text.match(/local:[\w-]+/g) ?? [];

export const localMedia = new LocalMedia();

/** Not `randomUUID`: browsers have it only where the address is secure, and a server at home seldom has one. */
const newName = () => Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('');
