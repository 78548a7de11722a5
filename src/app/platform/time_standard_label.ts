import type { LocalDateTime } from '../../calendar_core/core/local_date_time';

const CHINA_OFFSET_MINUTES = -480;

/** Labels times in China on devices whose clock is in another time zone. */
export const chinaTimeLabel = () =>
  new Date().getTimezoneOffset() === CHINA_OFFSET_MINUTES ? '' : '北京时间';

/** Labels the time standard of a form, unless it is self-evident. */
export const timeStandardLabel = (time: LocalDateTime) =>
  time.isSolarTime ? '真太阳时' : chinaTimeLabel();
