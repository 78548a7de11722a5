import { observable, runInAction } from 'mobx';
import type { JsonObject } from '../../app/json';
import type { PreferenceValue } from '../../app/stores/preference_storage';
import { PreferenceStore, preferences } from '../../app/stores/preferences';

/** Where the settings of a chart are read and kept. */
export type SettingsStore = Pick<
  PreferenceStore,
  'getBool' | 'getDouble' | 'getText' | 'getTextList' | 'has' | 'hold' | 'remove'
>;

/** Settings that came with a published chart. One that its reader changes is the reader's own from then on. */
export class PublishedSettings implements SettingsStore {
  private readonly given = new PreferenceStore();
  private readonly followed: Set<string>;

  /** The keys are those that the author decided, some by leaving them as they were at first. */
  constructor(
    settings: JsonObject,
    keys: readonly string[],
    private readonly own: SettingsStore = preferences,
  ) {
    this.followed = observable.set(keys);
    for (const [key, value] of Object.entries(settings)) void this.given.set(key, value as PreferenceValue);
  }

  has = (key: string) => this.storeOf(key).has(key);
  getBool = (key: string) => this.storeOf(key).getBool(key);
  getDouble = (key: string) => this.storeOf(key).getDouble(key);
  getText = (key: string) => this.storeOf(key).getText(key);
  getTextList = (key: string) => this.storeOf(key).getTextList(key);
  remove = (key: string) => this.storeOf(key).remove(key);

  hold(key: string, value: PreferenceValue) {
    runInAction(() => this.followed.delete(key));
    return this.own.hold(key, value);
  }

  private storeOf(key: string): SettingsStore {
    return this.followed.has(key) ? this.given : this.own;
  }
}
