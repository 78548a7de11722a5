import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { twoDigits } from '../calendar_core/core/numbers';

/** The date and the time of a stored moment: 2025年04月10日 and 12:30. A text that names no moment is shown as it is. */
export function recordDateTimeParts(text?: string): [date: string, time: string] {
  const moment = text && LocalDateTime.tryParse(text);
  if (!moment) {
    const [date, time = ''] = (text ?? '').split(' ');
    return [date, time];
  }
  const date = `${String(moment.year).padStart(4, '0')}年${twoDigits(moment.month)}月${twoDigits(moment.day)}日`;
  return [date, moment.timeText.slice(0, 5)];
}

/** 2025年04月10日12:30 */
export function recordDateTimeText(text?: string) {
  return text && LocalDateTime.tryParse(text) ? recordDateTimeParts(text).join('') : (text ?? '');
}
