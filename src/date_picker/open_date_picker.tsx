import { openDialog, openSheet } from '../app/shell/open';
import { currentLayout } from '../app/ui/use_layout';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';
import { DateTimePickerPanel, DateTimePickerSheet } from './picker_dialogs';
import { usesSimplePicker } from './picker_settings';
import type { PickerPurpose } from './picker_state';
import { YearPickerDialog } from './year_picker';

export type { PickerPurpose };

const LABEL = '选择日期时间';

/**
 * Lets the user enter a moment as a solar date, a lunar date or four pillars, in the picker that
 * fits the window and the user's settings. Resolves to undefined if the user cancels.
 *
 * `picker_dialogs.tsx` contains the pickers, `picker_state.ts` their state, `wheel_column.tsx` a
 * single wheel, and `date_parser.ts` parses typed dates.
 */
export function pickDateTimeByCalendarSettings(
  initial: LocalDateTime,
  purpose?: PickerPurpose,
): Promise<LocalDateTime | undefined> {
  const picker = { initial, purpose };
  const layout = currentLayout();
  if (layout === 'desktop') {
    return openDialog(<DateTimePickerPanel {...picker} size="standard" />, { label: LABEL });
  }
  if (layout === 'tablet') return showDateTimePickerDialog(initial, purpose);
  if (!usesSimplePicker()) return openSheet(<DateTimePickerSheet {...picker} />, { label: LABEL });
  return openDialog(<DateTimePickerPanel {...picker} size="simple" />, {
    label: LABEL,
    transition: 'zoom',
  });
}

/** Opens the compact picker. */
export const showDateTimePickerDialog = (initial: LocalDateTime, purpose?: PickerPurpose) =>
  openDialog<LocalDateTime>(
    <DateTimePickerPanel initial={initial} purpose={purpose} size="compact" />,
    {
      label: LABEL,
    },
  );

/** Lets the user select a year from 1 to 9999. */
export function openYearPicker(initial: number): Promise<number | undefined> {
  return openDialog(<YearPickerDialog initial={initial} />, {
    label: '选择年份',
    transition: 'zoom',
  });
}
