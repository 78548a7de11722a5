import { EarthlyBranch } from '../../../calendar_core/core/cycle';
import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { LunarDate } from '../../../calendar_core/core/lunar_date';
import { mod } from '../../../calendar_core/core/numbers';
import { dayPillar } from '../../../calendar_core/core/pillars';
import { SolarTerm } from '../../../calendar_core/core/solar_term';
import {
  juByChaiBu,
  juByZhiRun,
  juOfTerm,
  type QimenJu,
  yuanByMaoShan,
  yuanOfDay,
} from '../../casting/qimen_ju';
import type { QimenChart } from './chart_data';
import { JU_CHOICES, type QimenOptions } from './options';

type Ju = Pick<QimenChart, 'yinYangDun' | 'juShu' | 'currentJieQi' | 'dangRiGanZhi' | 'suoShuYuan'>;

const YUAN = ['上元', '中元', '下元'] as const;
/** For methods that ignore the term, the day or its 元. */
const NOT_APPLICABLE = { currentJieQi: null, dangRiGanZhi: null, suoShuYuan: null };
const DAY_CYCLE = 60;
const DAY_CYCLES = 3;

/** Determines direction and number of the 局. The day changes at midnight here. */
export function determineJu(moment: LocalDateTime, options: QimenOptions): Ju {
  const { school, panMethod, definitionMethod } = options;
  if (definitionMethod === '自选局数') return chosenJu(options.selectedJuShu!);
  if (school === '年家奇门') return juOfYear(moment);
  if (school === '月家奇门') return juOfMonth(moment);
  if (school === '日家奇门') {
    return definitionMethod === '茅山法' ? juOfDayByMaoShan(moment) : juOfDay(moment);
  }

  const term = SolarTerm.inForceAt(moment);
  const day = dayPillar(moment.date);
  if (definitionMethod === '茅山法') return storedJu(juOfTerm(term, yuanByMaoShan(moment, term)));
  if (definitionMethod === '置闰法') return storedJu(juByZhiRun(moment), day.name);
  return panMethod === '阴盘'
    ? juOfYinPan(moment, term)
    : storedJu(juByChaiBu(term, day), day.name);
}

/** Converts a 局 to the keys of stored charts. */
const storedJu = (
  { isYang, number, term, yuan }: QimenJu,
  dangRiGanZhi: string | null = null,
): Ju => ({
  yinYangDun: isYang ? '阳遁' : '阴遁',
  juShu: number,
  currentJieQi: term,
  dangRiGanZhi,
  suoShuYuan: YUAN[yuan],
});

/** "阴遁五局" */
function chosenJu(text: string): Ju {
  const index = JU_CHOICES.indexOf(text);
  return { ...NOT_APPLICABLE, yinYangDun: index < 9 ? '阳遁' : '阴遁', juShu: (index % 9) + 1 };
}

/**
 * Sums the numbers of the lunar year's branch, month, day and hour. A leap month counts as the one
 * it repeats.
 */
function juOfYinPan(moment: LocalDateTime, term: SolarTerm): Ju {
  const { lunarMonth, day } = LunarDate.ofSolarDate(moment.date);
  const year = lunarMonth.lunarYear.pillar.branch.index + 1;
  const hour = EarthlyBranch.ofHour(moment.hour).index + 1;
  const sum = year + lunarMonth.month + day + hour;
  return {
    ...NOT_APPLICABLE,
    yinYangDun: dunOf(term),
    juShu: sum % 9 || 9,
    currentJieQi: term.name,
  };
}

/**
 * Counts three rounds of sixty days from the first 甲子 day after the solstice. Days before it
 * belong to the last round of the previous half year.
 */
function juOfDay(moment: LocalDateTime): Ju {
  const term = SolarTerm.inForceAt(moment);
  const solstice = SolarTerm.of(term.year, term.index < 12 ? 0 : 12);
  const day = dayPillar(moment.date);
  const days = moment.date.dayNumber - solstice.dayNumber;
  const daysSinceFirst = days - mod(days - day.index, DAY_CYCLE);
  const round =
    daysSinceFirst < 0
      ? DAY_CYCLES - 1
      : Math.min(Math.floor(daysSinceFirst / DAY_CYCLE), DAY_CYCLES - 1);
  return dayTableJu(term, round, yuanOfDay(day), day.name);
}

/** The 元 are the first five days of a term, the next five, and the rest. */
function juOfDayByMaoShan(moment: LocalDateTime): Ju {
  const term = SolarTerm.inForceAt(moment);
  const yuan = yuanByMaoShan(moment, term);
  return dayTableJu(term, yuan, yuan, null);
}

function dayTableJu(term: SolarTerm, round: number, yuan: number, dangRiGanZhi: string | null): Ju {
  const yinYangDun = dunOf(term);
  const numbers = yinYangDun === '阳遁' ? [1, 7, 4] : [9, 3, 6];
  return {
    yinYangDun,
    juShu: numbers[(round + yuan) % 3],
    currentJieQi: term.name,
    dangRiGanZhi,
    suoShuYuan: YUAN[yuan],
  };
}

function juOfMonth(moment: LocalDateTime): Ju {
  const yuan = yuanOfDay(lunarYearPillar(moment));
  return { ...NOT_APPLICABLE, yinYangDun: '阴遁', juShu: [1, 7, 4][yuan], suoShuYuan: YUAN[yuan] };
}

/** Each third of the sixty years is one 元. */
function juOfYear(moment: LocalDateTime): Ju {
  const yuan = Math.floor(lunarYearPillar(moment).index / 20);
  return { ...NOT_APPLICABLE, yinYangDun: '阴遁', juShu: [1, 4, 7][yuan], suoShuYuan: YUAN[yuan] };
}

const lunarYearPillar = (moment: LocalDateTime) =>
  LunarDate.ofSolarDate(moment.date).lunarMonth.lunarYear.pillar;

const dunOf = (term: SolarTerm) => (term.index < 12 ? '阳遁' : '阴遁');
