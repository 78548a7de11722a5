import type { PeriodName, ZiweiBoardState } from './chart_state';
import { type Mutagen, mutagenNames, translateKey } from './engine/names';
import { palaceNamesFrom, palaceShortName, relatedPalaceIndexes, starsOf } from './engine/palaces';

// What the palaces of a board say beside their stars. It follows from the chart, the chosen periods and the palace looked at.

/** 飞星 and 四化: the roles of a palace in decade and year; before a year is chosen, the one of the decade that falls here. */
export function periodTextsOf({ layers, years, months }: ZiweiBoardState, index: number) {
  const { decade, year } = layers;
  const month = months.find(({ palace }) => palace === index);
  return {
    decade: decade && `大${palaceShortName(decade.names[index])}`,
    year: year && `年${palaceShortName(year.names[index])}`,
    month: month && month.lines[0] + month.pillar.stem.name,
    flowYear: year ? undefined : years.find(({ palace }) => palace === index),
  };
}

/** What the chosen periods are called before the names that they give. */
export const PERIOD_TEXTS: Readonly<Record<PeriodName, string>> = {
  ...{ decade: '大限', year: '流年', age: '小限', month: '流月', day: '流日', hour: '流时' },
};

/** A palace with its roles in the chosen periods, as it is heard before its stars: 兄弟癸巳，大限命宫，流年父母 */
export function accessibleNameOf({ chart, layers }: ZiweiBoardState, index: number) {
  const { name, heavenlyStem, earthlyBranch } = chart.palaces[index];
  const roles = Object.entries(PERIOD_TEXTS).flatMap(([period, text]) => {
    const role = layers[period as PeriodName]?.names[index];
    return role ? text + translateKey(role) : [];
  });
  return [[name, heavenlyStem, earthlyBranch].map(translateKey).join(''), ...roles].join('，');
}

interface NameRow {
  /** None for the name at birth. */
  period?: PeriodName;
  name: string;
  aside?: { period?: PeriodName; text: string };
}

/**
 * 三合: the names of a palace at birth and in the chosen periods, the first one lowest. Those of month, day and hour
 * stand beside them, then what the palace is to the one looked at.
 */
export function nameRowsOf(board: ZiweiBoardState, index: number): NameRow[] {
  const named = (...periods: PeriodName[]) =>
    periods.flatMap((period) => {
      const name = board.layers[period]?.names[index];
      return name ? [{ period, name: translateKey(name) }] : [];
    });
  const asides: NameRow['aside'][] = named('month', 'day', 'hour').map(({ period, name }) => ({ period, text: name }));
  const relation = relationOf(board, index);
  if (relation) asides.push({ text: relation });
  const rows: NameRow[] = [{ name: translateKey(board.chart.palaces[index].name) }, ...named('decade', 'year', 'age')];
  return rows.map((row, i) => ({ ...row, aside: asides[i] })).reverse();
}

/** 命之父: the role of the palace looked at in the shortest chosen period, and what this one is to it. */
function relationOf({ palace, layers, chart }: ZiweiBoardState, index: number) {
  if (palace === undefined || palace === index) return undefined;
  const { hour, day, month, year, decade } = layers;
  const role = (hour ?? day ?? month ?? year ?? decade)?.names[palace] ?? chart.palaces[palace].name;
  return `${palaceShortName(role)}之${palaceShortName(palaceNamesFrom(palace)[index])}`;
}

/** 三方四正 of the palace looked at. */
export const relatedPalaces = ({ palace }: ZiweiBoardState) =>
  palace === undefined ? [] : relatedPalaceIndexes(palace);

export interface Flight {
  from: number;
  to: number;
  mutagens: readonly Mutagen[];
}

/** 四化: what the stems of palaces make of stars in the opposite ones. */
export function flightsOf({ chart, stemMutagens }: ZiweiBoardState): Flight[] {
  return chart.palaces.flatMap((_, from) => {
    const to = (from + 6) % 12;
    const found = starsOf(chart.palaces[to]).map(({ name }) => stemMutagens[from].get(name));
    const mutagens = mutagenNames.filter((mutagen) => found.includes(mutagen));
    return mutagens.length > 0 ? [{ from, to, mutagens }] : [];
  });
}

/** The flights in words: 命宫化禄入迁移 */
export function flightTexts(board: ZiweiBoardState) {
  const nameOf = (palace: number) => translateKey(board.chart.palaces[palace].name);
  return flightsOf(board).map(
    ({ from, to, mutagens }) => `${nameOf(from)}化${mutagens.map(translateKey).join('')}入${nameOf(to)}`,
  );
}
