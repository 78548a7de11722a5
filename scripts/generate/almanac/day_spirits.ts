import { readFileSync } from 'node:fs';

/**
 * Determines the spirits of a day (神煞) by the day-selection handbook 《钦定协纪辨方书》 (1741),
 * volumes 3 to 7, 10 and 11. Each row of day_spirits.csv defines on which days a spirit falls, and
 * which activities it favors and avoids. The rows from 建 on aren't spirits, but helpers for
 * computing the activities.
 */

export const stems = '甲乙丙丁戊己庚辛壬癸';
export const branches = '子丑寅卯辰巳午未申酉戌亥';
/** The twelve officers (建除), which rotate through the days. */
export const officers = '建除满平定执破危成收开闭';

export interface Day {
  month: string; // branch of the month
  stem: string;
  branch: string;
  officer: string;
}

export interface Spirit {
  name: string;
  favors: string[];
  avoids: string[];
  falls: (day: Day) => boolean;
}

const firstHelper = '建';
const rows = readFileSync(new URL('day_spirits.csv', import.meta.url), 'utf8')
  .trim()
  .split('\n')
  .slice(1)
  .map(readRow);
const helpersStart = rows.findIndex((spirit) => spirit.name === firstHelper);

export const spirits = rows.slice(0, helpersStart);

export function dayOf(monthIndex: number, pillar: number): Day {
  const officer = officers[(pillar - monthIndex + 60) % 12];
  return {
    month: branches[monthIndex],
    stem: stems[pillar % 10],
    branch: branches[pillar % 12],
    officer,
  };
}

export function spiritsFallingOn(day: Day) {
  return rows.filter((spirit) => spirit.falls(day));
}

/**
 * Whether the row with this name applies to a branch in a month, for rules that reuse the positions
 * of a spirit.
 */
export function fallsOnBranch(name: string, month: string, branch: string) {
  return rows
    .find((spirit) => spirit.name === name)!
    .falls({ month, branch, stem: '', officer: '' });
}

function readRow(line: string): Spirit {
  const [name, , rule, favors, avoids] = line.match(/"[^"]*"|[^",]+|(?<=,)(?=,)/g)!;
  const list = (text: string) => text.split(' ').filter(Boolean);
  return {
    name,
    favors: list(favors),
    avoids: list(avoids),
    falls: readRule(rule.replaceAll('"', '')),
  };
}

function readRule(rule: string): Spirit['falls'] {
  const [kind, values = ''] = rule.split(':');
  const matches = (day: Day, value: string) =>
    [day.stem, day.branch, day.stem + day.branch].includes(value);
  switch (kind) {
    case 'month':
    case 'season': {
      const days = new Map(values.split(',').map((entry) => entry.split('=') as [string, string]));
      const key = (day: Day) => (kind === 'month' ? day.month : seasonOf(day.month));
      return (day) =>
        !!days
          .get(key(day))
          ?.split('+')
          .some((value) => matches(day, value));
    }
    case 'officer':
      return (day) => day.officer === values;
    case 'pillars':
    case 'branch':
    case 'stem':
      return (day) => values.split(',').some((value) => matches(day, value));
    default:
      return () => false; // the day is unknown, or doesn't follow from month and pillar
  }
}

function seasonOf(month: string) {
  return '冬冬春春春夏夏夏秋秋秋冬'[branches.indexOf(month)];
}
