import { LocalDateTime } from '../calendar_core/core/local_date_time';

/** A stored birthday; nothing when it is no complete date. */
export function parseBirthday(stored = ''): LocalDateTime | undefined {
  const text = stored.replaceAll('/', '-');
  return /^\d{4}-\d{2}-\d{2}/.test(text) ? LocalDateTime.tryParse(text) : undefined;
}

/** A stored birthday as people read it; a text that is no date is shown as it stands. */
export function formatBirthday(stored?: string, { withTime = false } = {}): string {
  const birthday = parseBirthday(stored);
  if (!birthday) return stored || '未设置';
  return birthday.longDateText + (withTime ? birthday.timeText : '');
}
