import { LocalDateTime } from '../calendar_core/core/local_date_time';

/**
 * Returns undefined unless the stored text is a complete date. Ignores its time zone: some back
 * ends add one to the clock time that they received.
 */
export function parseBirthday(stored = ''): LocalDateTime | undefined {
  const text = stored.replaceAll('/', '-').replace(/(Z|[+-]\d\d:?\d\d)$/, '');
  return /^\d{4}-\d{2}-\d{2}/.test(text) ? LocalDateTime.tryParse(text) : undefined;
}

/** Formats a stored birthday for display. Text that is not a date is returned unchanged. */
export function birthdayText(stored?: string, { withTime = false } = {}): string {
  const birthday = parseBirthday(stored);
  if (!birthday) return stored || '未设置';
  return birthday.longDateText + (withTime ? birthday.timeText : '');
}
