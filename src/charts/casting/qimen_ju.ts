import type { Ganzhi } from '../../calendar_core/core/cycle';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { dayPillar } from '../../calendar_core/core/pillars';
import { SolarTerm } from '../../calendar_core/core/solar_term';

/**
 * The 局 of an hour chart of 奇门遁甲: from which palace on the stems are laid, and which way. It follows from the solar term
 * and its 元, a third of the term.
 */
export interface QimenJu {
  /** 阳遁, forwards, from the winter solstice on; else 阴遁, backwards. */
  readonly isYang: boolean;
  /** The first palace, 1 to 9. */
  readonly number: number;
  /** The term whose row was used. */
  readonly term: string;
  /** 0 上元, 1 中元, 2 下元 */
  readonly yuan: number;
}

/** For each term from 冬至 on the 局 of its 上元, 中元 and 下元. */
const JU_BY_TERM = [
  ...['174', '285', '396', '852', '963', '174', '396', '417', '528', '417', '528', '639'],
  ...['936', '825', '714', '258', '147', '936', '714', '693', '582', '693', '582', '471'],
];
const YUAN_HOURS = 120;

/** Fifteen days from a 甲子, 己卯, 甲午 or 己酉 day on are three times five. */
export const yuanOfDay = (day: Ganzhi) => Math.floor((day.index % 15) / 5);

export const juOfTerm = (term: SolarTerm, yuan: number): QimenJu => ({
  isYang: term.index < 12,
  number: Number(JU_BY_TERM[term.index][yuan]),
  term: term.name,
  yuan,
});

/** 茅山法: a term's first and second five days, then the rest of it. */
export const yuanOfHours = (moment: LocalDateTime, term: SolarTerm) =>
  Math.min(Math.floor(moment.secondsSince(term.time) / 3600 / YUAN_HOURS), 2);

/** 拆补法: the term in force and the day's own 元. */
export const juByChaiBu = (term: SolarTerm, day: Ganzhi) => juOfTerm(term, yuanOfDay(day));

/**
 * 置闰法: the day's own 元, which can be ahead of the terms or behind them. Its row is that of the next term on the first day
 * of a 上元, that of the term in force while this has come to the same 元, and else that of the term before.
 */
export function juByZhiRun(moment: LocalDateTime): QimenJu {
  const term = SolarTerm.inForceAt(moment);
  const day = dayPillar(moment.date);
  const yuan = yuanOfDay(day);
  const steps = day.index % 15 === 0 ? 1 : yuan === yuanOfHours(moment, term) ? 0 : -1;
  return { ...juOfTerm(term.step(steps), yuan), isYang: term.index < 12 };
}
