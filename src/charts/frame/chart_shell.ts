import { createContext, useContext } from 'react';
import type { SecondTabbarState } from './second_tabbar_state';

export const ChartShellContext = createContext<SecondTabbarState | undefined>(undefined);

/** The tabs around a chart view: swipe lock, shown style, save. */
export const useChartShell = () => useContext(ChartShellContext)!;
