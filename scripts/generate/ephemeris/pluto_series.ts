/**
 * Generates the series of Pluto for the years -3000 to 3000: integrates its orbit in the
 * gravitational field of the Sun and the four giant planets (positions from VSOP87) from a
 * published state, then fits sums of sines to x, y and z.
 * Run: npx tsx scripts/generate/ephemeris/pluto_series.ts (about a minute)
 */
import { writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

type Vector = [number, number, number];
interface State {
  place: Vector;
  speed: Vector;
}

const HALF_RANGE = 1092500; // days
const MIDDLE = 1718650.5 - 2451545;
const STEP = 50;
const TERMS = 190;
/**
 * Base period relative to the length of the range: above 1, so that the ends of the series needn't
 * match.
 */
const PERIOD = 1.5;

/**
 * Heliocentric state at J2000.0, relative to the equator of J2000, in AU and AU per day (theory
 * TOP2013).
 */
const START: State = {
  place: [-9.875369580774, -27.978926224737, -5.753711824704],
  speed: [3.0287533248818e-3, -1.1276087003636e-3, -1.2651326732361e-3],
};

const SUN = 0.01720209895 ** 2;
const INNER_PLANETS = { mercury: 6023600, venus: 408523.71, earth: 328900.56, mars: 3098708 };
const INNER_MASS = Object.values(INNER_PLANETS).reduce((sum, inverse) => sum + 1 / inverse, 0);
const GIANTS = { jupiter: 1047.3486, saturn: 3497.898, uranus: 22902.98, neptune: 19412.24 };

const packageRoot = dirname(createRequire(import.meta.url).resolve('astronomia/package.json'));
const loadPlanets = (inverseMasses: Record<string, number>) =>
  Promise.all(
    Object.entries(inverseMasses).map(async ([name, inverseMass]) => {
      const data = (await import(join(packageRoot, 'data', `vsop87B${name}.js`))).default;
      const rows = (['L', 'B', 'R'] as const).map((key) =>
        Object.values<number[][]>(data[key]).map((block) =>
          block.filter((term) => Math.abs(term[0]) > 2e-6),
        ),
      );
      return { mass: SUN / inverseMass, rows };
    }),
  );
const giants = await loadPlanets(GIANTS);
const innerPlanets = await loadPlanets(INNER_PLANETS);

/** Σ t^power · Σ A·cos(B + C·t) */
function evaluateSeries(blocks: number[][][], t: number) {
  let sum = 0;
  for (const block of blocks.toReversed()) {
    let blockSum = 0;
    for (const [A, B, C] of block) blockSum += A * Math.cos(B + C * t);
    sum = sum * t + blockSum;
  }
  return sum;
}

function planetPlace(rows: number[][][][], days: number): Vector {
  const t = days / 365250;
  const [l, b, r] = rows.map((blocks) => evaluateSeries(blocks, t));
  return [r * Math.cos(b) * Math.cos(l), r * Math.cos(b) * Math.sin(l), r * Math.sin(b)];
}

const add = (a: Vector, b: Vector, factor: number): Vector => [
  a[0] + b[0] * factor,
  a[1] + b[1] * factor,
  a[2] + b[2] * factor,
];

function accelerationAt(place: Vector, field: { mass: number; at: Vector }[]): Vector {
  let sum = add([0, 0, 0], place, (-SUN * (1 + INNER_MASS)) / Math.hypot(...place) ** 3);
  for (const { mass, at } of field) {
    const offset = add(at, place, -1);
    sum = add(
      add(sum, offset, mass / Math.hypot(...offset) ** 3),
      at,
      -mass / Math.hypot(...at) ** 3,
    );
  }
  return sum;
}

const fieldAt = (days: number) =>
  giants.map(({ mass, rows }) => ({ mass, at: planetPlace(rows, days) }));

/** Returns the positions every STEP days from J2000.0 to `end`, by fourth-order Runge-Kutta. */
function integrate(start: State, end: number): { days: number; place: Vector }[] {
  const h = end > 0 ? STEP : -STEP;
  const places = [{ days: 0, place: start.place }];
  let { place, speed } = start;
  let field = fieldAt(0);
  for (let days = 0; Math.abs(days) < Math.abs(end); days += h) {
    const half = fieldAt(days + h / 2);
    const next = fieldAt(days + h);
    const a1 = accelerationAt(place, field);
    const v2 = add(speed, a1, h / 2);
    const a2 = accelerationAt(add(place, speed, h / 2), half);
    const v3 = add(speed, a2, h / 2);
    const a3 = accelerationAt(add(place, v2, h / 2), half);
    const v4 = add(speed, a3, h);
    const a4 = accelerationAt(add(place, v3, h), next);
    place = add(add(add(add(place, speed, h / 6), v2, h / 3), v3, h / 3), v4, h / 6);
    speed = add(add(add(add(speed, a1, h / 6), a2, h / 3), a3, h / 3), a4, h / 6);
    field = next;
    places.push({ days: days + h, place });
  }
  return places;
}

function toEcliptic([x, y, z]: Vector): Vector {
  const obliquity = (84381.406 / 3600 / 180) * Math.PI;
  const s = Math.sin(obliquity);
  const c = Math.cos(obliquity);
  return [x, y * c + z * s, z * c - y * s];
}

/**
 * Fits waves by orthogonal matching pursuit: repeatedly adds the strongest remaining frequency and
 * refits all of them.
 */
function fitWaves(times: number[], values: number[]) {
  const frequency = (2 * Math.PI) / (PERIOD * 2 * HALF_RANGE);
  const basis: Float64Array[] = [];
  const upper: number[][] = [];
  const projections: number[] = [];
  const chosen = new Set<number>();
  const residual = Float64Array.from(values);
  const weight = times.map((days) => (Math.abs(days) < 100000 ? 4 : 1));
  residual.forEach((value, i) => {
    residual[i] = value * weight[i];
  });

  const addColumn = (column: Float64Array) => {
    const row = new Array<number>(basis.length).fill(0);
    for (let pass = 0; pass < 2; pass++) {
      basis.forEach((other, j) => {
        const component = dot(other, column);
        row[j] += component;
        for (let i = 0; i < column.length; i++) column[i] -= component * other[i];
      });
    }
    const length = Math.sqrt(dot(column, column));
    for (let i = 0; i < column.length; i++) column[i] /= length;
    upper.push([...row, length]);
    basis.push(column);
    const projection = dot(column, residual);
    projections.push(projection);
    for (let i = 0; i < column.length; i++) residual[i] -= projection * column[i];
  };
  const wave = (k: number, of: (x: number) => number) =>
    Float64Array.from(times, (days, i) => weight[i] * of(k * frequency * days));

  addColumn(Float64Array.from(weight));
  addColumn(Float64Array.from(times, (days, i) => weight[i] * aOf(days)));
  const order: number[] = [];
  const waves = Array.from({ length: 1800 }, (_, k) => [
    wave(k + 1, Math.sin),
    wave(k + 1, Math.cos),
  ]);
  while (order.length < TERMS) {
    let best = 0;
    let strength = -1;
    waves.forEach(([s, c], k) => {
      const power = chosen.has(k) ? -1 : dot(s, residual) ** 2 + dot(c, residual) ** 2;
      if (power > strength) [best, strength] = [k, power];
    });
    chosen.add(best);
    order.push(best + 1);
    addColumn(Float64Array.from(waves[best][0]));
    addColumn(Float64Array.from(waves[best][1]));
  }

  const solution = new Array<number>(basis.length).fill(0);
  for (let i = basis.length - 1; i >= 0; i--) {
    let sum = projections[i];
    for (let j = i + 1; j < basis.length; j++) sum -= upper[j][i] * solution[j];
    solution[i] = sum / upper[i][i];
  }
  const terms = order.map((k, i) => {
    const [s, c] = solution.slice(2 + 2 * i, 4 + 2 * i);
    return {
      amplitude: Math.hypot(s, c),
      frequency: k * frequency * 36525,
      phase: Math.atan2(c, s),
    };
  });
  return {
    constant: solution[0],
    slope: solution[1],
    terms: terms.sort((x, y) => y.amplitude - x.amplitude),
  };
}

function dot(a: Float64Array, b: Float64Array) {
  let sum = 0;
  for (let i = 0; i < a.length; i++) sum += a[i] * b[i];
  return sum;
}

/** Scales a time to -1 to 1 over the range. */
function aOf(days: number) {
  return (days - MIDDLE) / HALF_RANGE;
}

/**
 * Barycenter of the Sun and the inner planets, relative to the Sun. If ignored, its speed would add
 * up over centuries.
 */
const innerBarycenter = (days: number) =>
  innerPlanets.reduce<Vector>(
    (sum, { mass, rows }) => add(sum, planetPlace(rows, days), mass / SUN),
    [0, 0, 0],
  );

const start = {
  place: add(toEcliptic(START.place), innerBarycenter(0), -1),
  speed: add(toEcliptic(START.speed), add(innerBarycenter(0.5), innerBarycenter(-0.5), -1), -1),
};
const path = [
  ...integrate(start, MIDDLE - HALF_RANGE).reverse(),
  ...integrate(start, MIDDLE + HALF_RANGE).slice(1),
];
const samples = path.filter((_, i) => i % 10 === 0);
const times = samples.map(({ days }) => days);

const coordinates = [0, 1, 2].map((axis) => {
  const { constant, slope, terms } = fitWaves(
    times,
    samples.map(({ place }) => place[axis]),
  );
  const packed = terms.flatMap((term) => [
    Math.round(term.amplitude * 1e7),
    Number(term.frequency.toFixed(7)),
    Number(term.phase.toFixed(7)),
  ]);
  const errors = samples.map(({ days, place }) => {
    const t = days / 36525;
    let sum = constant + slope * aOf(days);
    for (let i = 0; i < packed.length; i += 3) {
      sum += (packed[i] / 1e7) * Math.sin(packed[i + 1] * t + packed[i + 2]);
    }
    return { days, error: Math.abs(sum - place[axis]) };
  });
  const worst = (maxDays: number) => {
    const errorsWithin = errors
      .filter(({ days }) => Math.abs(days) < maxDays)
      .map(({ error }) => error);
    return Math.max(...errorsWithin).toExponential(1);
  };
  console.log(
    `largest error: ${worst(1e9)} AU, 1800 to 2200: ${worst(73000)} AU; first ${terms[0].amplitude}`,
  );
  return { constant: Number(constant.toFixed(7)), slope: Number(slope.toFixed(7)), packed };
});

writeFileSync(
  join(import.meta.dirname, '../../../src/calendar_core/data/pluto.generated.ts'),
  `// Generated by scripts/generate/ephemeris/pluto_series.ts.\nexport const pluto = [\n${coordinates
    .map(
      ({ constant, slope, packed }) =>
        `  { constant: ${constant}, slope: ${slope}, terms: new Float64Array([${packed.join()}]) },\n`,
    )
    .join('')}];\n`,
);
