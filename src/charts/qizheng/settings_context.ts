import { createContext, useContext } from 'react';
import type { QizhengChartState } from './chart_state';
import type { SettingChanges } from './engine/settings';
import { changeSettings } from './stored_settings';

/** The open chart whose settings are shown. */
export const QizhengChartContext = createContext({} as Pick<QizhengChartState, 'settings' | 'settingsStore'>);

/** Changes settings of the open chart; with a message, which offers the way back. */
export function useSettingsChange() {
  const { settingsStore } = useContext(QizhengChartContext);
  return (changes: SettingChanges, message?: string) => changeSettings(changes, settingsStore, message);
}
