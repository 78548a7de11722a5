import { observable, runInAction } from 'mobx';
import { createContext, useContext } from 'react';
import type { JsonObject } from '../../app/json';
import type { PreferenceValue } from '../../app/stores/preference_storage';
import { PreferenceStore, preferences } from '../../app/stores/preferences';
import { ALL_KEYS, changeSettings, type SettingChanges, type SettingsStore } from './stored_settings';

/** What a published chart brings along, so that its readers see the chart that its author sees. */
export const settingsToPublish = (store: SettingsStore = preferences): JsonObject =>
  Object.fromEntries(
    ALL_KEYS.filter(store.has).map((key) => [
      key,
      store.getBool(key) ?? store.getDouble(key) ?? store.getTextList(key),
    ]),
  );

/** The settings that came with a chart. One that its reader changes is the reader's own from then on. */
export class PublishedSettings implements SettingsStore {
  private readonly given = new PreferenceStore();
  private readonly changed = observable.set<string>();

  constructor(settings: JsonObject) {
    for (const [key, value] of Object.entries(settings)) void this.given.set(key, value as PreferenceValue);
  }

  has = (key: string) => this.storeOf(key).has(key);
  getBool = (key: string) => this.storeOf(key).getBool(key);
  getDouble = (key: string) => this.storeOf(key).getDouble(key);
  getTextList = (key: string) => this.storeOf(key).getTextList(key);
  remove = (key: string) => this.storeOf(key).remove(key);

  hold(key: string, value: PreferenceValue) {
    runInAction(() => this.changed.add(key));
    return preferences.hold(key, value);
  }

  private storeOf(key: string): SettingsStore {
    return this.changed.has(key) ? preferences : this.given;
  }
}

/** Where the settings of the chart beside them are kept. */
export const SettingsStoreContext = createContext<SettingsStore>(preferences);

export function useSettingsChange() {
  const store = useContext(SettingsStoreContext);
  return (changes: SettingChanges) => changeSettings(changes, store);
}
