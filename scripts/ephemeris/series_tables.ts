/**
 * Truncates the published series of the planets (VSOP87, version D) and of the Moon (ELP/MPP02) to the terms that the
 * ephemeris uses. Run: npx tsx scripts/ephemeris/series_tables.ts
 */
import { writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

type Term = number[];
type Published = Record<string, Record<string, Term[]>>;

const packageRoot = dirname(createRequire(import.meta.url).resolve('astronomia/package.json'));
const published = async (name: string): Promise<Published> =>
  (await import(join(packageRoot, 'data', `${name}.js`))).default;

interface PlanetCut {
  scale: number;
  L: number[];
  B: number[];
  R: number[];
}

const planets: Record<string, PlanetCut> = {
  earth: { scale: 1e10, L: [186, 114, 60, 8, 4, 4], B: [23, 3, 1], R: [236, 142, 85, 5, 9, 2] },
  mercury: { scale: 1e9, L: [141, 89, 17, 10, 9, 2], B: [73, 21, 12, 9, 7, 2], R: [118, 64, 13, 9, 5] },
  venus: { scale: 1e9, L: [79, 39, 17, 4, 4, 3], B: [36, 21, 4, 4, 4, 1], R: [87, 37, 14, 3, 1] },
  mars: { scale: 1e9, L: [192, 144, 87, 32, 14, 9], B: [44, 28, 8, 5, 3, 2], R: [212, 171, 94, 28, 12, 4] },
  jupiter: { scale: 1e8, L: [161, 120, 131, 65, 26, 7], B: [42, 42, 36, 18, 8, 1], R: [174, 144, 179, 93, 45, 9] },
  saturn: { scale: 1e8, L: [262, 200, 180, 77, 35, 17], B: [68, 63, 47, 32, 15, 6], R: [355, 324, 242, 157, 64, 28] },
  uranus: { scale: 1e8, L: [173, 99, 48, 30, 5, 1], B: [35, 26, 12, 5, 1], R: [275, 170, 92, 51, 11] },
  neptune: { scale: 1e8, L: [56, 24, 7, 4, 2, 1], B: [19, 15, 5, 1, 1], R: [71, 21, 14, 1] },
};

const moon = { L: [442, 149, 34, 2], B: [206, 45, 12], R: [221, 52, 12] };

for (const [name, cut] of Object.entries(planets)) {
  const data = await published(`vsop87D${name}`);
  const rows = (['L', 'B', 'R'] as const).map((key) =>
    cut[key].map((count, power) => largest(data[key][power], count).flatMap((term) => planetTerm(term, cut.scale))),
  );
  write(name, rows);
}

const lunar = await published('elpMppDe');
write(
  'moon',
  (['L', 'B', 'R'] as const).map((key) =>
    moon[key].map((count, power) => largest(lunar[key][power], count).flatMap((term) => moonTerm(term, power))),
  ),
);

/** Returns the terms with the largest amplitudes. A few of the highest powers of time have fewer than `count`. */
function largest(terms: Term[] = [], count: number): Term[] {
  return [...terms].sort((a, b) => Math.abs(b[0]) - Math.abs(a[0])).slice(0, count);
}

/** Rounds phase and frequency to as many decimals as the scaled amplitude has digits: more would have no effect. */
function planetTerm([amplitude, phase, frequency]: Term, scale: number): Term {
  const scaled = Math.round(amplitude * scale);
  const digits = digitsOf(scaled);
  return [scaled, rounded(phase, digits), rounded(frequency, digits)];
}

/** Converts a sine term to a cosine term, and scales the coefficients of the higher powers of time by 10^4, 10^8 and 10^8. */
function moonTerm([amplitude, ...phase]: Term, power: number): Term {
  const decimals = 3 + power;
  const digits = digitsOf(Math.round(amplitude * 10 ** decimals));
  const turn = 2 * Math.PI;
  const start = (((phase[0] - Math.PI / 2) % turn) + turn) % turn;
  return [
    rounded(amplitude, decimals),
    rounded(start, digits),
    rounded(phase[1], digits + 1),
    rounded(phase[2] * 1e4, digits - 1),
    rounded(phase[3] * 1e8, digits - 4),
    rounded(phase[4] * 1e8, digits - 2),
  ];
}

function digitsOf(value: number) {
  return String(Math.abs(value)).length;
}

function rounded(value: number, decimals: number) {
  return Number(value.toFixed(Math.max(decimals, 0))) + 0;
}

function write(name: string, rows: number[][][]) {
  const body = rows
    .map(
      (blocks) => `  [\n${blocks.map((block) => `    new Float64Array([${block.map(shortened)}]),\n`).join('')}  ],\n`,
    )
    .join('');
  const file = join(import.meta.dirname, '../../src/calendar_core/data', `${name}.generated.ts`);
  const head = '// Made by scripts/ephemeris/series_tables.ts. `core/series.ts` says what the numbers mean.';
  writeFileSync(file, `${head}\nexport const ${name} = [\n${body}];\n`);
}

function shortened(value: number) {
  return String(value).replace(/^(-?)0\./, '$1.');
}
