import { createContext, useContext } from 'react';
import type { QizhengChartState } from './chart_state';
import type { SettingChanges } from './engine/settings';
import { changeSettings } from './stored_settings';

/** The open chart whose settings are shown. */
export const QizhengChartContext = createContext(
  {} as Pick<QizhengChartState, 'settings' | 'settingsStore'>,
);

/** Returns a function that changes settings of the open chart. With a message it offers undo. */
export function useSettingsChange() {
  const { settingsStore } = useContext(QizhengChartContext);
  return (changes: SettingChanges, message?: string) =>
    changeSettings(changes, settingsStore, message);
}
