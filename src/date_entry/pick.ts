import type { LocalDateTime } from '../calendar_core/core/local_date_time';

export type CalendarMode = 'solar' | 'lunar' | 'ganZhi';

/**
 * Lets the user enter a moment as a solar, lunar or sexagenary date, in the form that fits the window and the user's
 * settings. Completes with nothing when the user cancels.
 */
export async function pickDateTimeByCalendarSettings(_initial: LocalDateTime): Promise<LocalDateTime | undefined> {
  return undefined;
}

/** The compact panel of tablets. */
export async function showDateTimePickerDialog(_initial: LocalDateTime): Promise<LocalDateTime | undefined> {
  return undefined;
}

/** The panel of desktop windows. */
export async function showDateTimePickerDialogAlt(_initial: LocalDateTime): Promise<LocalDateTime | undefined> {
  return undefined;
}

/** Lets the user choose a year from 1 to 9999. */
export async function openYearPicker(_initial: number): Promise<number | undefined> {
  return undefined;
}
