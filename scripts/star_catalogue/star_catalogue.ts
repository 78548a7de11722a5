/**
 * Generates the star catalog of the sky chart from the tables beside this file: the stars of the Chinese asterisms in
 * drawing order, and their positions (J2000), magnitudes and proper motions. Stars 4717, 18513 and 104346 stand in for
 * their neighbors 4714, 18543 and 104043 and have the neighbors' values.
 * Run: npx tsx scripts/star_catalogue/star_catalogue.ts
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

type Vector = [number, number, number];

interface Label {
  text: string;
  size: number;
  ra: number;
  dec: number;
  angle?: number;
}

/**
 * Skips the header row and splits at every comma, so a field cannot contain one, even in quotes.
 */
const rows = (name: string) =>
  readFileSync(join(import.meta.dirname, name), 'utf8')
    .trim()
    .split('\n')
    .slice(1)
    .map((line) => line.split(','));

/**
 * Keyed by the number as text, so both tables must spell it alike.
 */
const stars = new Map(rows('stars.csv').map(([hip, ...values]) => [hip, values.map(Number)]));
const groups = new Map<string, string[][]>();
// A Map keeps the order of insertion, so asterisms and their stars are written in the order of the
// table.
for (const row of rows('asterisms.csv')) groups.set(row[0], [...(groups.get(row[0]) ?? []), row]);

/** Manually placed labels. */
const PLACED: Record<string, Label> = {
  beiji: { text: '北极', size: 10, ra: 218, dec: 81.5, angle: 220 },
  beidou: { text: '北斗', size: 12, ra: 190, dec: 60 },
  jiaoxiu: { text: '角', size: 12, ra: 204, dec: -5 },
};
/** The walls of the three enclosures, and the characters that are spaced along each. */
const WALLS = [
  ['youyuan', '紫微右垣'],
  ['zuoyuan', '紫微左垣'],
  ['tyouyuan', '太微右垣'],
  ['tzuoyuan', '太微左垣'],
  ['tsyouyuan', '天市右垣'],
  ['tszuoyuan', '天市左垣'],
];

const radians = (degrees: number) => (degrees * Math.PI) / 180;
/**
 * Unit vector for a position in degrees.
 */
const vector = (ra: number, dec: number): Vector => [
  Math.cos(radians(dec)) * Math.cos(radians(ra)),
  Math.cos(radians(dec)) * Math.sin(radians(ra)),
  Math.sin(radians(dec)),
];
/**
 * Reverses `vector`. Only ratios of the coordinates matter, so sums and interpolated vectors need
 * no normalizing. Right ascension is brought into 0 to 360: -90 becomes 270.
 */
const place = ([x, y, z]: Vector) => ({
  ra: ((Math.atan2(y, x) * 180) / Math.PI + 360) % 360,
  dec: (Math.atan2(z, Math.hypot(x, y)) * 180) / Math.PI,
});
/**
 * Adding vectors finds a middle across the zero meridian: 350° and 10° give 0°, where averaging
 * the angles would give 180°.
 */
const sum = (vectors: Vector[]) => vectors.reduce<Vector>(([a, b, c], [x, y, z]) => [a + x, b + y, c + z], [0, 0, 0]);
const starVectors = (key: string) =>
  groups.get(key)!.map(([, , hip]) => {
    const [ra, dec] = stars.get(hip)!;
    return vector(ra, dec);
  });

/**
 * Converting back to a number drops trailing zeros and the sign of a rounded zero: 12.50 becomes
 * 12.5, and -0 becomes 0.
 */
const digits = (value: number, decimals: number) => String(Number(value.toFixed(decimals)));
/**
 * Spaces separate the fields, so a text containing one would shift those after it.
 */
const labelLine = ({ text, size, ra, dec, angle }: Label) =>
  [text, size, digits(ra, 2), digits(dec, 2), ...(angle === undefined ? [] : [angle])].join(' ');
const starLine = (hip: string, name: string) => {
  const [ra, dec, magnitude, inRa, inDec] = stars.get(hip)!;
  return [hip, name, digits(ra, 4), digits(dec, 4), digits(magnitude, 2), digits(inRa, 0), digits(inDec, 0)].join(' ');
};

const asterisms = [...groups].map(([key, members]) => {
  const text = members[0][1];
  // The key decides first, then the number of stars: 5 or more give size 10, fewer give 9.
  const size = key.endsWith('xiu') || key === 'wvxu' ? 12 : members.length > 4 ? 10 : 9;
  // A manual entry replaces the text and size as well as the position.
  const label = PLACED[key] ?? { text, size, ...place(sum(starVectors(key))) };
  return [`# ${key} ${labelLine(label)}`, ...members.map(([, , hip, name]) => starLine(hip, name))].join('\n');
});

const wallLabels = WALLS.flatMap(([key, text]) => {
  const along = starVectors(key);
  return [...text].map((character, index) => {
    // Centers each character in an equal share of the star sequence, counted in stars, not
    // degrees. Four characters along 9 stars land at 1, 3, 5 and 7; along 8 stars the first lands
    // at 0.875, between stars 0 and 1. The position stays below the last index, so `from + 1`
    // exists if the wall has at least two stars.
    const position = ((index + 0.5) / text.length) * (along.length - 1);
    const from = Math.floor(position);
    const share = position - from;
    const [a, b] = [along[from], along[from + 1]];
    return { text: character, size: 8, ...place(a.map((x, i) => x * (1 - share) + b[i] * share) as Vector) };
  });
});
const freeLabels = [
  { text: '紫微垣', size: 11, ra: 100, dec: 73, angle: 245 },
  { text: '太微垣', size: 10, ra: 182, dec: 14.5 },
  ...wallLabels,
];
const starNames = rows('free_labels.csv').map(([hip, text]) => {
  const [ra, dec] = stars.get(hip)!;
  // Meridians converge toward the poles, so the step in right ascension is divided by the cosine:
  // at declination 60 it is 2.4° instead of 1.2°, about the same distance on the sky.
  const beside = hip === '54061' ? { ra: 162, dec: 61 } : { ra: ra - 1.2 / Math.cos(radians(dec)), dec: dec - 0.5 };
  return `${hip} ${labelLine({ text, size: 7, ...beside })}`;
});

// Overwrites the previous catalog. The lists go into template literals, so each string begins and
// ends with a line break.
writeFileSync(
  join(import.meta.dirname, '../../src/charts/qizheng/data/star_catalogue.generated.ts'),
  `// Made by scripts/star_catalogue/star_catalogue.ts.

/** "# key label size ra dec angle", then the stars: Hipparcos number, name, ra, dec, magnitude, motions (mas a year). */
export const ASTERISMS = \`
${asterisms.join('\n')}
\`;

/** Text, size, ra, dec, angle. */
export const FREE_LABELS = \`
${freeLabels.map(labelLine).join('\n')}
\`;

/** Hipparcos number of the star named, then as above. */
export const STAR_LABELS = \`
${starNames.join('\n')}
\`;
`,
);
