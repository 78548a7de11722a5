import { type JsonObject, requireObject } from '../json';
import { log } from '../log';
import type { PreferenceTransaction } from './preference_storage';
import { type PreferenceStore, preferences, toStringList } from './preferences';
import { serializeRecord } from './record_json';
import { storageErrorText } from './storage_quota';

/** A stored text and its parsed entry. Corrupt texts have no entry. */
interface Slot<T> {
  text: string;
  entry?: T;
}

interface Snapshot<T> {
  texts: string[];
  slots: Slot<T>[];
  entries: T[];
}

/**
 * Records stored as texts under a preference key, which may depend on the signed-in user. Views
 * that read `entries` follow all changes, also of other tabs.
 */
export class StoredList<T extends { id: string }> {
  private last: Snapshot<T> = { texts: [], slots: [], entries: [] };
  private failure?: unknown;

  constructor(
    private readonly keyOf: string | (() => string),
    private readonly read: (json: JsonObject) => T,
    private readonly write: (entry: T) => string,
    private readonly store: PreferenceStore = preferences,
  ) {}

  private get key(): string {
    return typeof this.keyOf === 'string' ? this.keyOf : this.keyOf();
  }

  get entries(): T[] {
    return this.parse(this.store.getStringList(this.key) ?? []).entries;
  }

  /** Number of corrupt texts. They are kept, but can't be shown. */
  get unreadableCount(): number {
    return this.parse(this.store.getStringList(this.key) ?? []).slots.filter(({ entry }) => !entry)
      .length;
  }

  /**
   * Replaces the readable entries atomically, without interference from other saves or tabs.
   * Corrupt texts stay in place. Resolves to false if the device didn't store the change.
   */
  async update(next: (entries: T[]) => T[]): Promise<boolean> {
    this.failure = undefined;
    try {
      await this.store.transaction((values) => this.updateIn(values, next));
      return true;
    } catch (error) {
      this.failure = error;
      log.warn(`保存失败: ${this.key}`, error);
      return false;
    }
  }

  /**
   * Changes the entries in a transaction that changes other values, too. Returns the texts that are
   * stored then.
   */
  async updateIn(values: PreferenceTransaction, next: (entries: T[]) => T[]): Promise<string[]> {
    const before = this.parse(toStringList(await values.get(this.key)));
    const entries = next(before.entries);
    const texts = entries === before.entries ? before.texts : this.serialize(entries, before);
    values.put(this.key, texts);
    return texts;
  }

  async entriesIn(values: PreferenceTransaction): Promise<T[]> {
    return this.parse(toStringList(await values.get(this.key))).entries;
  }

  /** Returns why the last change wasn't stored if the user can fix it, or else `fallback`. */
  errorText(fallback: string) {
    return storageErrorText(this.failure, fallback);
  }

  /** Returns the texts, with each corrupt one after the entry that it followed before. */
  private serialize(entries: T[], before: Snapshot<T>): string[] {
    const textOf = new Map(before.slots.map(({ entry, text }) => [entry, text]));
    const keptIds = new Set(entries.map(({ id }) => id));
    const corruptTexts = new Map<string, string[]>();
    let previousId = '';
    for (const { entry, text } of before.slots) {
      if (!entry) corruptTexts.set(previousId, [...(corruptTexts.get(previousId) ?? []), text]);
      else if (keptIds.has(entry.id)) previousId = entry.id;
    }
    const takeCorruptTexts = (id: string) => {
      const texts = corruptTexts.get(id) ?? [];
      corruptTexts.delete(id);
      return texts;
    };
    return [
      ...takeCorruptTexts(''),
      ...entries.flatMap((entry) => [
        textOf.get(entry) ?? this.write(entry),
        ...takeCorruptTexts(entry.id),
      ]),
    ];
  }

  /** Parses only the texts that are new since the last call. */
  private parse(texts: string[]): Snapshot<T> {
    if (texts === this.last.texts) return this.last;
    const known = new Map(this.last.slots.map((slot) => [slot.text, slot]));
    const ids = new Set<string>();
    const slots = texts.map((text) => {
      let slot = known.get(text) ?? this.parseSlot(text);
      if (slot.entry && ids.has(slot.entry.id)) slot = this.parseSlot(withUniqueId(text, ids));
      if (slot.entry) ids.add(slot.entry.id);
      return slot;
    });
    const entries = slots.flatMap(({ entry }) => (entry ? [entry] : []));
    this.last = { texts, slots, entries };
    return this.last;
  }

  private parseSlot(text: string): Slot<T> {
    try {
      return { text, entry: this.read(requireObject(JSON.parse(text))) };
    } catch (error) {
      log.warn(`读取记录失败: ${this.key}`, error);
      return { text };
    }
  }
}

/** Gives a record another ID, the same in every tab. Corrupt storage can contain an ID twice. */
function withUniqueId(text: string, usedIds: Set<string>): string {
  const json = JSON.parse(text);
  let number = 2;
  while (usedIds.has(`${json.id}_${number}`)) number++;
  return serializeRecord({ ...json, id: `${json.id}_${number}` });
}
