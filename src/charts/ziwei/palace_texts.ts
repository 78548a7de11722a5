import type { PeriodName, ZiweiBoardState } from './chart_state';
import { type Mutagen, mutagenKeys, translateKey } from './engine/names';
import { palaceNamesFrom, palaceShortName, relatedPalaceIndexes, starsOf } from './engine/palaces';

// Texts of the palaces apart from their stars. They depend on the chart, the selected periods and
// the selected palace.

/**
 * 飞星 and 四化: the roles of a palace in decade and year, and until a year is selected, the one of
 * the decade that is here.
 */
export function periodTextsOf({ layers, years, months }: ZiweiBoardState, index: number) {
  const { decade, year } = layers;
  const month = months.find(({ palace }) => palace === index);
  return {
    decade: decade && `大${palaceShortName(decade.names[index])}`,
    year: year && `年${palaceShortName(year.names[index])}`,
    month: month && month.lines[0] + month.pillar.stem.name,
    decadeYear: year ? undefined : years.find(({ palace }) => palace === index),
  };
}

/** The names of the periods, which precede the names that they give to palaces. */
export const PERIOD_TEXTS: Readonly<Record<PeriodName, string>> = {
  decade: '大限',
  year: '流年',
  age: '小限',
  month: '流月',
  day: '流日',
  hour: '流时',
};

/**
 * The name and roles of a palace, which screen readers read before its stars:
 * 兄弟癸巳，大限命宫，流年父母
 */
export function accessibleNameOf({ chart, layers }: ZiweiBoardState, index: number) {
  const { name, heavenlyStem, earthlyBranch } = chart.palaces[index];
  const roles = Object.entries(PERIOD_TEXTS).flatMap(([period, text]) => {
    const role = layers[period as PeriodName]?.names[index];
    return role ? text + translateKey(role) : [];
  });
  return [[name, heavenlyStem, earthlyBranch].map(translateKey).join(''), ...roles].join('，');
}

interface NameRow {
  /** Undefined for the name at birth. */
  period?: PeriodName;
  name: string;
  aside?: { period?: PeriodName; text: string };
}

/**
 * 三合: the names of a palace in the selected periods, with the name at birth at the bottom. The
 * names of month, day and hour are beside them, then the relation to the selected palace.
 */
export function nameRowsOf(board: ZiweiBoardState, index: number): NameRow[] {
  const named = (...periods: PeriodName[]) =>
    periods.flatMap((period) => {
      const name = board.layers[period]?.names[index];
      return name ? [{ period, name: translateKey(name) }] : [];
    });
  const asides: NameRow['aside'][] = named('month', 'day', 'hour').map(({ period, name }) => ({
    period,
    text: name,
  }));
  const relation = relationOf(board, index);
  if (relation) asides.push({ text: relation });
  const rows: NameRow[] = [
    { name: translateKey(board.chart.palaces[index].name) },
    ...named('decade', 'year', 'age'),
  ];
  return rows.map((row, i) => ({ ...row, aside: asides[i] })).reverse();
}

/**
 * 命之父: the role of the selected palace in the shortest selected period, and the relation of this
 * one to it.
 */
function relationOf({ palace, layers, chart }: ZiweiBoardState, index: number) {
  if (palace === undefined || palace === index) return undefined;
  const { hour, day, month, year, decade } = layers;
  const role =
    (hour ?? day ?? month ?? year ?? decade)?.names[palace] ?? chart.palaces[palace].name;
  return `${palaceShortName(role)}之${palaceShortName(palaceNamesFrom(palace)[index])}`;
}

/** Returns 三方四正 of the selected palace. */
export const relatedPalaces = ({ palace }: ZiweiBoardState) =>
  palace === undefined ? [] : relatedPalaceIndexes(palace);

export interface Flight {
  from: number;
  to: number;
  mutagens: readonly Mutagen[];
}

/** 四化: the mutagens that the stems of palaces give to stars in the opposite ones. */
export function flightsOf({ chart, stemMutagens }: ZiweiBoardState): Flight[] {
  return chart.palaces.flatMap((_, from) => {
    const to = (from + 6) % 12;
    const found = starsOf(chart.palaces[to]).map(({ name }) => stemMutagens[from].get(name));
    const mutagens = mutagenKeys.filter((mutagen) => found.includes(mutagen));
    return mutagens.length > 0 ? [{ from, to, mutagens }] : [];
  });
}

/** 命宫化禄入迁移 */
export function flightTexts(board: ZiweiBoardState) {
  const nameOf = (palace: number) => translateKey(board.chart.palaces[palace].name);
  return flightsOf(board).map(
    ({ from, to, mutagens }) =>
      `${nameOf(from)}化${mutagens.map(translateKey).join('')}入${nameOf(to)}`,
  );
}
