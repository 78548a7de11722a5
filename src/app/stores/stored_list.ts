import { type JsonObject, requireObject } from '../json';
import { log } from '../log';
import type { PreferenceTransaction } from './preference_storage';
import { listOf, type PreferenceStore, preferences } from './preferences';
import { stringifyRecord } from './record_json';
import { storageErrorText } from './storage_quota';

/** A stored text and what it reads as; a damaged text has no entry. */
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
 * Records kept as texts under a preference key, which may depend on who is signed in. Views that read `entries` follow
 * every change, also of other tabs.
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

  /** How many damaged texts there are. They stay, but nobody can show them. */
  get unreadableCount(): number {
    return this.parse(this.store.getStringList(this.key) ?? []).slots.filter(({ entry }) => !entry).length;
  }

  /**
   * Replaces the readable entries in one step that no other save or tab can come between. Damaged texts stay where
   * they are. Yields false when the device kept the list as it was.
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

  /** Changes the entries in a step that changes other values, too. Yields the texts that are stored then. */
  async updateIn(values: PreferenceTransaction, next: (entries: T[]) => T[]): Promise<string[]> {
    const before = this.parse(listOf(await values.get(this.key)));
    const entries = next(before.entries);
    const texts = entries === before.entries ? before.texts : this.serialize(entries, before);
    values.put(this.key, texts);
    return texts;
  }

  /** The entries as such a step finds them. */
  async entriesIn(values: PreferenceTransaction): Promise<T[]> {
    return this.parse(listOf(await values.get(this.key))).entries;
  }

  /** Why the last change was not kept, where the user can do something about it. */
  failureText(otherwise: string) {
    return storageErrorText(this.failure, otherwise);
  }

  /** The entries as texts, each damaged text behind the entry that it stood behind. */
  private serialize(entries: T[], before: Snapshot<T>): string[] {
    const textOf = new Map(before.slots.map(({ entry, text }) => [entry, text]));
    const kept = new Set(entries.map(({ id }) => id));
    const damaged = new Map<string, string[]>();
    let place = '';
    for (const { entry, text } of before.slots) {
      if (!entry) damaged.set(place, [...(damaged.get(place) ?? []), text]);
      else if (kept.has(entry.id)) place = entry.id;
    }
    const takeDamaged = (id: string) => {
      const texts = damaged.get(id) ?? [];
      damaged.delete(id);
      return texts;
    };
    return [
      ...takeDamaged(''),
      ...entries.flatMap((entry) => [textOf.get(entry) ?? this.write(entry), ...takeDamaged(entry.id)]),
    ];
  }

  /** Reads only the texts that are new since the last time. */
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

/** Damaged storage can hold two records with one id: the later one gets an id of its own, the same in every tab. */
function withUniqueId(text: string, taken: Set<string>): string {
  const json = JSON.parse(text);
  let number = 2;
  while (taken.has(`${json.id}_${number}`)) number++;
  return stringifyRecord({ ...json, id: `${json.id}_${number}` });
}
