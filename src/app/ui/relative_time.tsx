import { observer } from 'mobx-react-lite';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { minuteNowInChina } from '../clock';

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** Formats how long ago a time was, or its date from a week on. */
export function relativeTime(time: LocalDateTime, now = LocalDateTime.now()): string {
  const seconds = now.secondsSince(time);
  if (seconds < MINUTE) return '刚刚';
  if (seconds < HOUR) return `${Math.floor(seconds / MINUTE)}分钟前`;
  if (seconds < DAY) return `${Math.floor(seconds / HOUR)}小时前`;
  if (seconds < 7 * DAY) return `${Math.floor(seconds / DAY)}天前`;
  const day = `${time.month}月${time.day}日`;
  return time.year === now.year ? day : `${time.year}年${day}`;
}

/** Shows how long ago a time was, and updates with the clock. */
export const TimeAgo = observer(function TimeAgo({ time }: { time: LocalDateTime }) {
  return <time>{relativeTime(time, minuteNowInChina())}</time>;
});
