import { EarthlyBranch } from '../../calendar_core/core/cycle';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { LunarDate } from '../../calendar_core/core/lunar';
import { CastingError } from './casting_error';
import { type Lines, trigramOfNumber } from './hexagrams';

export interface HexagramCast {
  lines: Lines;
  /** 1 to 6, counted from the bottom. */
  movingLine: number;
}

/** 23:00 begins the next day where a hexagram is cast. */
function castingLunarDate(moment: LocalDateTime) {
  const date = LunarDate.ofSolarDate(moment.date);
  return moment.hour === 23 ? date.nextDay : date;
}

/** 子 is 1, 亥 is 12; 23:00 to 00:59 is 子. */
export const shichenNumberOfHour = (hour: number) => EarthlyBranch.ofHour(hour).index + 1;

/** The time rule: year, month and day make the upper trigram, with the hour added the lower one and the moving line. */
export function hexagramByTime(moment: LocalDateTime): HexagramCast {
  const { lunarMonth, day } = castingLunarDate(moment);
  const year = lunarMonth.lunarYear.pillar.branch;
  const hour = shichenNumberOfHour(moment.hour);
  const upper = year.index + 1 + lunarMonth.month + day;
  return castOfSums(upper, upper + hour, upper + hour);
}

/**
 * The number rule: the first half of the digits makes the upper trigram, the rest the lower one, all together the
 * moving line. The number of the hour is added there when it counts.
 */
export function hexagramByNumber(numberText: string, countedHour = 0): HexagramCast {
  const digits = [...parseCastingNumber(numberText)].map(Number);
  const half = Math.floor(digits.length / 2);
  const lower = sum(digits.slice(half));
  const upper = half ? sum(digits.slice(0, half)) : lower;
  return castOfSums(upper, lower, upper + lower + countedHour);
}

/** Whatever is longer was typed by accident. */
const MAX_NUMBER = 2n ** 63n - 1n;

/** The typed digits without the zeros before them. They stay a text, because a long number would lose its last ones. */
function parseCastingNumber(text: string) {
  const typed = text?.trim();
  if (!typed) throw new CastingError('请输入数字', 'info');
  const [, sign, digits] = /^([+-]?)0*(\d+)$/.exec(typed) ?? [];
  if (!digits) throw new CastingError('数字格式错误', 'error');
  if (BigInt(digits) > MAX_NUMBER) throw new CastingError('数字格式错误', 'error');
  if (sign === '-' && digits !== '0') throw new CastingError('请输入非负整数', 'info');
  return digits;
}

function castOfSums(upper: number, lower: number, moving: number): HexagramCast {
  return {
    lines: [...trigramOfNumber(lower % 8).lines, ...trigramOfNumber(upper % 8).lines],
    movingLine: moving % 6 || 6,
  };
}

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);
