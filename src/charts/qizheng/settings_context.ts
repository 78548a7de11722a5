import { createContext, useContext } from 'react';
import { preferences } from '../../app/stores/preferences';
import type { SettingsStore } from '../frame/published_settings';
import { changeSettings, type SettingChanges } from './stored_settings';

/** Where the settings of the chart beside them are kept. */
export const SettingsStoreContext = createContext<SettingsStore>(preferences);

export function useSettingsChange() {
  const store = useContext(SettingsStoreContext);
  return (changes: SettingChanges) => changeSettings(changes, store);
}
