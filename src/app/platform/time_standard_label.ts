import type { LocalDateTime } from '../../calendar_core/core/local_date_time';

const CHINA_OFFSET_MINUTES = -480;

/** Stands with a time of a clock in China on devices whose own clock shows another. */
export const chinaTimeLabel = () => (new Date().getTimezoneOffset() === CHINA_OFFSET_MINUTES ? '' : '北京时间');

/** Whose time a form shows; nothing where everybody takes it for what it is. */
export const timeStandardLabel = (time: LocalDateTime) => (time.isBySun ? '真太阳时' : chinaTimeLabel());
