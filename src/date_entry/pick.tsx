import { openDialog, openSheet } from '../app/shell/open';
import { currentLayout } from '../app/ui/use_layout';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';
import { DateTimePickerPanel, DateTimePickerSheet } from './picker_frames';
import { defaultCalendarMode, newTimePicker } from './picker_settings';
import type { CalendarMode } from './picker_state';
import { YearPickerDialog } from './year_picker';

const LABEL = '选择日期时间';

/**
 * Lets the user enter a moment as a solar, lunar or sexagenary date, in the form that fits the window and the user's
 * settings. Completes with nothing when the user cancels.
 */
export function pickDateTimeByCalendarSettings(initial: LocalDateTime): Promise<LocalDateTime | undefined> {
  const mode = defaultCalendarMode();
  const layout = currentLayout();
  if (layout === 'desktop') return showDateTimePickerDialogAlt(initial, mode);
  if (layout === 'tablet') return showDateTimePickerDialog(initial, mode);
  if (!newTimePicker()) {
    return openSheet(<DateTimePickerSheet initial={initial} mode={mode} />, { label: LABEL });
  }
  const simple = <DateTimePickerPanel initial={initial} mode={mode} size="simple" />;
  return openDialog(simple, { label: LABEL, transition: 'zoom' });
}

/** The compact panel, made for tablets. */
export function showDateTimePickerDialog(initial: LocalDateTime, mode?: CalendarMode) {
  const panel = <DateTimePickerPanel initial={initial} mode={mode} size="compact" />;
  return openDialog<LocalDateTime>(panel, { label: LABEL });
}

/** The panel made for desktop windows. */
function showDateTimePickerDialogAlt(initial: LocalDateTime, mode?: CalendarMode) {
  const panel = <DateTimePickerPanel initial={initial} mode={mode} size="standard" />;
  return openDialog<LocalDateTime>(panel, { label: LABEL });
}

/** Lets the user choose a year from 1 to 9999. */
export function openYearPicker(initial: number): Promise<number | undefined> {
  return openDialog(<YearPickerDialog initial={initial} />, { label: '选择年份', transition: 'zoom' });
}
