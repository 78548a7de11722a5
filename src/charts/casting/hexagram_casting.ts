import { EarthlyBranch } from '../../calendar_core/core/cycle';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { LunarDate } from '../../calendar_core/core/lunar_date';
import { CastingError } from './casting_error';
import { type Lines, trigramOfNumber } from './hexagrams';

export interface HexagramCast {
  lines: Lines;
  /** 1 to 6, counted from the bottom. */
  movingLine: number;
}

/** Returns the lunar date, where 23:00 begins the next day. */
function castingLunarDate(moment: LocalDateTime) {
  const date = LunarDate.ofSolarDate(moment.date);
  return moment.hour === 23 ? date.nextDay : date;
}

/** From 1 for 子 (23:00 to 00:59) to 12 for 亥. */
export const shichenNumberOfHour = (hour: number) => EarthlyBranch.ofHour(hour).index + 1;

/**
 * Casts by time: year, month and day give the upper trigram, and with the hour added the lower one
 * and the moving line.
 */
export function hexagramByTime(moment: LocalDateTime): HexagramCast {
  const { lunarMonth, day } = castingLunarDate(moment);
  const year = lunarMonth.lunarYear.pillar.branch;
  const hour = shichenNumberOfHour(moment.hour);
  const upper = year.index + 1 + lunarMonth.month + day;
  return castOfSums(upper, upper + hour, upper + hour);
}

/**
 * Casts by number: the first half of the digits gives the upper trigram, the rest the lower one,
 * and all of them with `countedHour` the moving line.
 */
export function hexagramByNumber(numberText: string, countedHour = 0): HexagramCast {
  const digits = [...parseCastingNumber(numberText)].map(Number);
  const half = Math.floor(digits.length / 2);
  const lower = sum(digits.slice(half));
  const upper = half ? sum(digits.slice(0, half)) : lower;
  return castOfSums(upper, lower, upper + lower + countedHour);
}

/** Greater numbers are assumed to be typing errors. */
const MAX_NUMBER = 2n ** 63n - 1n;

/**
 * Returns the digits without leading zeros, as text, since a long number would lose its last ones.
 */
function parseCastingNumber(text: string) {
  const typed = text?.trim();
  if (!typed) throw new CastingError('请填写数字', 'error');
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
