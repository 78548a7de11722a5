import { Icon } from '../app/ui/icon';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';
import styles from './time_with_icon.module.css';

/** Time of day with a clock icon, shown beside the four pillars computed for it. */
export const TimeWithIcon = ({ time }: { time: LocalDateTime }) => (
  <time className={styles.time}>
    <Icon name="clock" size={14} />
    {time.clockText}
  </time>
);
