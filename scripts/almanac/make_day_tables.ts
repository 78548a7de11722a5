import { writeFileSync } from 'node:fs';
import { ACTIVITIES, SPIRITS } from '../../src/calendar_core/day/almanac_names';
import { type Activities, activitiesOfDay } from './day_activities';
import { dayOf, godsOf, spirits } from './day_gods';
import { activitiesOfHour } from './hour_activities';

/**
 * Generates the almanac's tables. Each has twelve rows of sixty entries, one for each day pillar. An entry encodes each of
 * its members as two hexadecimal digits.
 * Run: npx tsx scripts/almanac/make_day_tables.ts
 */

/** Entries copied from a printed almanac, by row and day pillar. */
const printedDays: Record<string, string> = {
  '0 0': '8219000776262322200C1E1D,06292C2E1F',
  '0 6': '34357C88,7129',
};
const printedHours: Record<string, string> = { '0 0': '0F520120,6D61', '0 6': ',87', '1 0': '0F700120000255,' };

const pillars = Array.from({ length: 60 }, (_, pillar) => pillar);
const rows = (row: (index: number) => string) => Array.from({ length: 12 }, (_, index) => row(index));

const spiritRows = rows((index) =>
  pillars.map((pillar) => `;${hex(pillar)}${encode(SPIRITS, spiritsOf((index + 2) % 12, pillar))}`).join(''),
);
const dayRows = rows((month) =>
  pillars.map((day) => `${printedDays[`${month} ${day}`] ?? encodeBoth(activitiesOfDay(dayOf(month, day)))};`).join(''),
);
const hourRows = rows((hour) =>
  pillars.map((day) => `${printedHours[`${hour} ${day}`] ?? encodeBoth(activitiesOfHour(hour, day))};`).join(''),
);

writeFileSync(
  new URL('../../src/calendar_core/data/day_tables.generated.ts', import.meta.url),
  `// Written by scripts/almanac/make_day_tables.ts

/** The spirits of a day; the first row is the 寅 month. */
export const SpiritTable = ${JSON.stringify(spiritRows, null, 2)};

/** What a day suits and what it doesn't; the first row is the 子 month. */
export const DayActivityTable = ${JSON.stringify(dayRows, null, 2)};

/** The same for two hours of a day; the first row is the 子 hour. */
export const HourActivityTable = ${JSON.stringify(hourRows, null, 2)};
`,
);

function spiritsOf(month: number, pillar: number) {
  const present = godsOf(dayOf(month, pillar)).map((god) => god.name);
  return spirits.map((god) => god.name).filter((name) => present.includes(name));
}

function encodeBoth({ favoured, avoided }: Activities) {
  return `${encode(ACTIVITIES, favoured)},${encode(ACTIVITIES, avoided)}`;
}

function encode(names: readonly string[], members: string[]) {
  return members.map((name) => hex(indexOf(names, name))).join('');
}

function indexOf(names: readonly string[], name: string) {
  const index = names.indexOf(name);
  if (index < 0) throw new Error(`Unknown name: ${name}`);
  return index;
}

function hex(value: number) {
  return value.toString(16).toUpperCase().padStart(2, '0');
}
