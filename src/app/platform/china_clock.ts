const CHINA_OFFSET_MINUTES = -480;

/** Stands with a time of a clock in China on devices whose own clock shows another. */
export const chinaClockNote = () => (new Date().getTimezoneOffset() === CHINA_OFFSET_MINUTES ? '' : '北京时间');
