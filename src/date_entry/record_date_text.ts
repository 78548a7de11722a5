import { LocalDateTime } from '../calendar_core/core/local_date_time';

/** The date and the time of a stored moment: 2025年04月10日 and 12:30. A text that names no moment is shown as it is. */
export function recordDateTimeParts(text?: string): [date: string, time: string] {
  const moment = text && LocalDateTime.tryParse(text);
  if (!moment) {
    const [date, time = ''] = (text ?? '').split(' ');
    return [date, time];
  }
  return [moment.longDateText.padStart(11, '0'), moment.clockText];
}

/** 2025年04月10日12:30 */
export function recordDateTimeText(text?: string) {
  return text && LocalDateTime.tryParse(text) ? recordDateTimeParts(text).join('') : (text ?? '');
}
