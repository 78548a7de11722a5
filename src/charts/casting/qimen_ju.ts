import type { Ganzhi } from '../../calendar_core/core/cycle';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { dayPillar } from '../../calendar_core/core/pillars';
import { SolarTerm } from '../../calendar_core/core/solar_term';

/**
 * The 局 of an hour chart of 奇门遁甲: the palace from which the stems are laid, and the direction.
 * It depends on the solar term and its 元, a third of the term.
 */
export interface QimenJu {
  /** Whether it is 阳遁, forward from the winter solstice on, or 阴遁, backward. */
  readonly isYang: boolean;
  /** The first palace, 1 to 9. */
  readonly number: number;
  /** The term whose row was used. */
  readonly term: string;
  /** 0 上元, 1 中元, 2 下元 */
  readonly yuan: number;
}

/** The 局 of 上元, 中元 and 下元, for each term from 冬至 on. */
// biome-ignore format: rows of a table
const JU_BY_TERM = [
  '174', '285', '396', '852', '963', '174', '396', '417', '528', '417', '528', '639',
  '936', '825', '714', '258', '147', '936', '714', '693', '582', '693', '582', '471',
];
const YUAN_HOURS = 120;

/** Each 元 lasts five days, counted from 甲子, 己卯, 甲午 and 己酉 days. */
export const yuanOfDay = (day: Ganzhi) => Math.floor((day.index % 15) / 5);

export const juOfTerm = (term: SolarTerm, yuan: number): QimenJu => ({
  isYang: term.index < 12,
  number: Number(JU_BY_TERM[term.index][yuan]),
  term: term.name,
  yuan,
});

/** 茅山法: a term's first and second five days, then the rest of it. */
export const yuanByMaoShan = (moment: LocalDateTime, term: SolarTerm) =>
  Math.min(Math.floor(moment.secondsSince(term.time) / 3600 / YUAN_HOURS), 2);

/** 拆补法: uses the current term and the day's own 元. */
export const juByChaiBu = (term: SolarTerm, day: Ganzhi) => juOfTerm(term, yuanOfDay(day));

/**
 * 置闰法: uses the day's own 元, which can be ahead of the terms or behind them. The row is that of
 * the next term on the first day of a 上元, that of the current term if it has reached the same 元,
 * and otherwise that of the previous one.
 */
export function juByZhiRun(moment: LocalDateTime): QimenJu {
  const term = SolarTerm.inForceAt(moment);
  const day = dayPillar(moment.date);
  const yuan = yuanOfDay(day);
  let row = term.step(-1);
  if (day.index % 15 === 0) row = term.step(1);
  else if (yuan === yuanByMaoShan(moment, term)) row = term;
  return { ...juOfTerm(row, yuan), isYang: term.index < 12 };
}
