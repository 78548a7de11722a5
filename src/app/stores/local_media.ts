import { log } from '../log';
import { randomId } from '../platform/random';
import { IndexedDbTable, resultOf } from './indexed_db_table';

const PREFIX = 'local:';
const DAY = 24 * 60 * 60 * 1000;

/**
 * Bytes, since some browsers can't store a `Blob` in private windows. Earlier versions stored one.
 */
type StoredFile = { addedAt: number } & ({ bytes: ArrayBuffer; type: string } | { file: Blob });

/** Stores images and recordings of notes and drafts on this device, under "local:" URLs. */
class LocalMedia {
  private readonly files = new IndexedDbTable('lumivar-media', 'files');
  /**
   * Files that the page has shown, with their object URLs. They can still be sent if the device has
   * lost them since.
   */
  private readonly shown = new Map<string, { file: Blob; objectUrl: string }>();
  /** Files that the device had no room for. They can be shown and sent while the page is open. */
  private readonly memoryOnly = new Map<string, Blob>();
  /** Files that are still being created. */
  private readonly pending = new Map<string, Promise<unknown>>();

  isLocal = (url: string) => url.startsWith(PREFIX);

  async add(file: Blob): Promise<string> {
    const url = PREFIX + randomId();
    await this.save(url, file);
    return url;
  }

  /**
   * Returns a URL for a file that is still being created. Reads wait for the file, and the browser
   * asks before it closes the tab.
   */
  addWhenReady(file: Promise<Blob>): string {
    const url = PREFIX + randomId();
    const saved = file
      .then((blob) => this.save(url, blob))
      .catch((error) => log.warn('文件没有处理成功', error));
    this.pending.set(url, saved);
    window.addEventListener('beforeunload', preventUnload);
    void saved.then(() => {
      this.pending.delete(url);
      if (!this.pending.size) window.removeEventListener('beforeunload', preventUnload);
    });
    return url;
  }

  async whenReady(url: string) {
    await this.pending.get(url);
  }

  private async save(url: string, file: Blob) {
    try {
      await this.store(url, await file.arrayBuffer(), file.type);
      this.memoryOnly.delete(url);
    } catch (error) {
      log.warn('文件只保留到关闭页面前', error);
      this.memoryOnly.set(url, file);
    }
  }

  isInMemoryOnly = (url: string) => this.memoryOnly.has(url);

  private async store(url: string, bytes: ArrayBuffer, type: string) {
    const stored: StoredFile = { bytes, type, addedAt: Date.now() };
    await this.files.run('readwrite', (table) => resultOf(table.put(stored, url)));
  }

  async read(url: string): Promise<Blob | undefined> {
    await this.whenReady(url);
    if (this.memoryOnly.has(url)) return this.memoryOnly.get(url);
    const stored = await this.files.run<StoredFile | undefined>('readonly', (table) =>
      resultOf(table.get(url)),
    );
    if (!stored) return this.shown.get(url)?.file;
    return 'file' in stored ? stored.file : new Blob([stored.bytes], { type: stored.type });
  }

  /**
   * Returns an object URL, from which the page can load a file, or undefined if this device doesn't
   * have it.
   */
  async objectUrlOf(url: string): Promise<string | undefined> {
    const file = this.shown.has(url) ? undefined : await this.read(url);
    if (file && !this.shown.has(url)) {
      this.shown.set(url, { file, objectUrl: URL.createObjectURL(file) });
    }
    return this.shown.get(url)?.objectUrl;
  }

  /**
   * Counts the files that a text refers to but this device lacks. Saves those in memory first, as
   * there may be room by now.
   */
  async countMissing(text: string): Promise<number> {
    for (const url of findLocalMediaUrls(text)) {
      await this.whenReady(url);
      const file = this.memoryOnly.get(url);
      if (file) await this.save(url, file);
    }
    const stored = new Set(
      await this.files.run('readonly', (table) => resultOf(table.getAllKeys())),
    );
    return new Set(findLocalMediaUrls(text).filter((url) => !stored.has(url))).size;
  }

  /** Returns a file as a data URL, for exporting the notes that refer to it. */
  async export(url: string): Promise<string | undefined> {
    const file = await this.read(url);
    if (!file) return undefined;
    return new Promise((resolve, reject) => {
      const reader = new FileReader();
      reader.onload = () => resolve(reader.result as string);
      reader.onerror = () => reject(reader.error);
      reader.readAsDataURL(file);
    });
  }

  /** Restores an exported file under its URL, unless the device still has it. */
  async import(url: string, dataUrl: string) {
    if (await this.read(url)) return;
    const [head, data] = dataUrl.split(';base64,');
    const binary = atob(data);
    const bytes = new Uint8Array(binary.length);
    // `from` takes 50 times as long.
    for (let i = 0; i < binary.length; i++) bytes[i] = binary.charCodeAt(i);
    const type = head.replace('data:', '');
    await this.store(
      url,
      bytes.buffer,
      SCRIPTLESS_TYPE.test(type) ? type : 'application/octet-stream',
    );
  }

  /**
   * Protects files from `deleteUnused` for another day. Call it when they were removed from a text:
   * the user may undo that, or paste them into another one.
   */
  async retain(urls: readonly string[]) {
    const renew = (url: string) =>
      this.files.run('readwrite', async (table) => {
        const stored = await resultOf<StoredFile | undefined>(table.get(url));
        if (stored) table.put({ ...stored, addedAt: Date.now() }, url);
      });
    try {
      for (const url of urls) await renew(url);
    } catch (error) {
      log.warn('移除的文件可能会被清理', error);
    }
  }

  /**
   * Deletes files that no text refers to. Keeps those that this page has shown and those of the
   * last day, which may belong to a text that the device had no room for.
   */
  async deleteUnused(texts: () => Promise<string[]>) {
    try {
      const urls = (await this.files.run('readonly', (table) =>
        resultOf(table.getAllKeys()),
      )) as string[];
      const used = new Set(this.shown.keys());
      if (urls.every((url) => used.has(url))) return; // there can be many texts
      for (const text of await texts()) {
        for (const url of findLocalMediaUrls(text)) used.add(url);
      }
      for (const url of urls.filter((url) => !used.has(url))) {
        const { addedAt } = await this.files.run<StoredFile>('readonly', (table) =>
          resultOf(table.get(url)),
        );
        if (Date.now() - addedAt > DAY) {
          await this.files.run('readwrite', (table) => resultOf(table.delete(url)));
        }
      }
    } catch (error) {
      log.warn('清理媒体文件失败', error);
    }
  }
}

/**
 * Images and recordings, except SVG and other XML. An imported file with a script could read all
 * data of the application if the user opened it in a tab of its own. Of several types, separated by
 * commas, browsers use the last one. They ignore a type with control characters, and Firefox then
 * looks for HTML in the file.
 */
const SCRIPTLESS_TYPE = /^(image|audio|video)\/(?!.*xml)[\w.+;= -]+$/i;

const preventUnload = (event: Event) => event.preventDefault();

export const findLocalMediaUrls = (text: string) => text.match(/local:[\w-]+/g) ?? [];

export const localMedia = new LocalMedia();
