import { preferences } from '../app/stores/preferences';
import { saveSettings } from '../app/ui/save_settings';
import { CALENDAR_MODES, type CalendarMode } from './picker_state';

const MODE_KEY = 'wannianli_default_calendar_mode';
const SIMPLE_PICKER_KEY = 'wannianli_use_new_time_picker';

/** The calendar that the date pickers open with. */
export const defaultCalendarMode = (): CalendarMode =>
  CALENDAR_MODES[preferences.getInt(MODE_KEY) ?? 0] ?? 'solar';
export const saveDefaultCalendarMode = (mode: CalendarMode) =>
  saveSettings([[MODE_KEY, CALENDAR_MODES.indexOf(mode)]]);

/** Whether phones show the simple picker in a dialog instead of the full one in a sheet. */
export const usesSimplePicker = () => preferences.getBool(SIMPLE_PICKER_KEY) ?? false;
export const saveUseNewTimePicker = (simple: boolean) =>
  saveSettings([[SIMPLE_PICKER_KEY, simple]]);
