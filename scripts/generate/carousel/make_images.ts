// Renders the home page's carousel images, which the server publishes when no asset host is
// configured: three historical diagrams, computed from the application's data. Run it again after a
// change:
//   npx tsx scripts/generate/carousel/make_images.ts
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { chromium } from 'playwright-core';
import { SOLAR_TERMS } from '../../../src/calendar_core/core/solar_term';
import { trigrams } from '../../../src/charts/casting/hexagrams';
import { mountainsFrom } from '../../../src/charts/casting/mountains';
import { findBrowser } from '../../test_kit/browsers.mjs';

const WIDTH = 1200;
const HEIGHT = 878;
const GOLD = '#f0d9a0';

interface CarouselImage {
  background: [inner: string, outer: string];
  verse: [first: string, second: string];
  diagram: string;
}

const TURN = 2 * Math.PI;
/**
 * Returns a point around the center. `turn` is a fraction of a full turn, clockwise from the top.
 */
const pointAt = (turn: number, radius: number) => [
  radius * Math.sin(turn * TURN),
  -radius * Math.cos(turn * TURN),
];
const circle = (radius: number, style = '') => `<circle r="${radius}" ${style}/>`;
const ray = (turn: number, inner: number, outer: number, style = '') => {
  const [x1, y1] = pointAt(turn, inner);
  const [x2, y2] = pointAt(turn, outer);
  return `<line x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}" ${style}/>`;
};
/** Places texts evenly on a ring, their tops facing outwards. */
const ringOf = (texts: readonly string[], radius: number, size: number) =>
  texts
    .map((text, i) => {
      const turn = (i / texts.length) * 360;
      return `<text transform="rotate(${turn}) translate(0 ${-radius})" font-size="${size}">${text}</text>`;
    })
    .join('');

/** Returns the path of a hexagram or trigram. On a ring, its bottom line is the innermost. */
const hexagram = (lines: readonly number[], width: number, step: number) =>
  lines
    .map((line, i) => {
      const half = width / 2;
      const gap = width * 0.1;
      return line
        ? `M${-half} ${-i * step}H${half}`
        : `M${-half} ${-i * step}H${-gap}M${gap} ${-i * step}H${half}`;
    })
    .join('');

/**
 * Draws 先天六十四卦方圆图: the hexagrams in a circle, with 乾 at the top and 坤 at the bottom, and
 * again in a square.
 */
function hexagramCircle() {
  const linesOf = (value: number) => Array.from({ length: 6 }, (_, i) => (value >> (5 - i)) & 1);
  const circleOrder = [
    ...Array.from({ length: 32 }, (_, i) => 31 - i),
    ...Array.from({ length: 32 }, (_, i) => 32 + i),
  ];
  const round = circleOrder
    .map((value, i) => {
      const turn = ((i + 0.5) / 64) * 360;
      return `<path transform="rotate(${turn}) translate(0 -292)" d="${hexagram(linesOf(value), 23, 10)}"/>`;
    })
    .join('');
  const order = trigrams.map(({ lines }) => lines);
  const square = order
    .flatMap((lower, row) =>
      order.map((upper, column) => {
        const place = `translate(${(3.5 - column) * 45} ${(3.5 - row) * 45 + 13})`;
        return `<path transform="${place}" d="${hexagram([...lower, ...upper], 30, 5.4)}" stroke-width="2.2"/>`;
      }),
    )
    .join('');
  return `<g stroke-width="4">${round}</g>${square}${circle(276, 'opacity=".4"')}${circle(362, 'opacity=".4"')}`;
}

/** Draws the plate of a compass (罗盘), ring by ring. */
function compassPlate() {
  const terms = [...SOLAR_TERMS.slice(12), ...SOLAR_TERMS.slice(0, 12)];
  const mansions = [...'星柳鬼井参觜毕昴胃娄奎壁室危虚女牛斗箕尾心房氐亢角轸翼张'];
  const later = [9, 2, 7, 6, 1, 8, 3, 4].map(
    (number) => trigrams.find(({ laterNumber }) => laterNumber === number)!,
  );
  const laterTrigrams = later
    .map(
      ({ lines }, i) =>
        `<path transform="rotate(${i * 45}) translate(0 -78)" d="${hexagram(lines, 44, 11)}" stroke-width="5"/>`,
    )
    .join('');
  const mountains = mountainsFrom('午').map(({ name }) => name);
  const degrees = Array.from({ length: 360 }, (_, i) => ray(i / 360, i % 5 ? 358 : 352, 366)).join(
    '',
  );
  const rays = (count: number, inner: number, outer: number) =>
    Array.from({ length: count }, (_, i) =>
      ray((i + 0.5) / count, inner, outer, 'opacity=".45"'),
    ).join('');
  return [
    circle(48, `fill="#0d2a26"`),
    `<path d="M0-40L6 0 0 40-6 0z" fill="${GOLD}" stroke="none"/><path d="M0-40L6 0H-6z" fill="#d9483b" stroke="none"/>`,
    laterTrigrams,
    ...[60, 118, 130, 192, 252, 304, 346, 366].map((radius) => circle(radius, 'opacity=".6"')),
    ringOf(mountains, 161, 34),
    rays(24, 130, 192),
    ringOf(
      terms.map(
        (name) =>
          `<tspan x="0" dy="-.55em">${name[0]}</tspan><tspan x="0" dy="1.1em">${name[1]}</tspan>`,
      ),
      222,
      24,
    ),
    rays(24, 192, 252),
    ringOf(mansions, 278, 30),
    rays(28, 252, 304),
    ringOf(
      later.map(({ name }) => name),
      325,
      26,
    ),
    rays(8, 304, 346),
    degrees,
  ].join('');
}

const DIPPER = [54061, 53910, 58001, 59774, 62956, 65378, 67301];
const ORION = [27989, 25336, 25930, 24436, 27366, 26727, 27989];
/** Hipparcos numbers of the stars at which the 28 mansions begin. */
const MANSION_STARS = [
  65474, 69427, 72622, 78265, 80112, 82514, 88635, 92041, 100345, 102618, 106278, 109074, 113963,
  1067, 3693, 8903, 12719, 17499, 20889, 26207, 25930, 30343, 41822, 42313, 46390, 48356, 53740,
  59803,
];

/**
 * Draws the sky around its pole like historical star charts, with its circles, the mansions and the
 * Milky Way.
 */
function starChart() {
  const radiusOf = (declination: number) => ((90 - declination) / 145) * 366;
  const stars = readFileSync('scripts/generate/star_catalogue/stars.csv', 'utf8')
    .trim()
    .split('\n')
    .slice(1)
    .map((row) => row.split(',').map(Number));
  const positions = new Map(
    stars.map(([hip, ascension, declination]) => [
      hip,
      pointAt(ascension / 360, radiusOf(declination)),
    ]),
  );
  const figure = (hips: number[]) => {
    const points = hips.map((hip) => positions.get(hip)).filter((point) => point !== undefined);
    return `<path d="M${points.join('L')}" stroke-width="2" opacity=".9"/>`;
  };
  const points = stars
    .filter(([, , declination]) => declination > -55)
    .map(([hip, , , magnitude]) => {
      const [x, y] = positions.get(hip)!;
      return `<circle cx="${x}" cy="${y}" r="${Math.max(0.9, 4.6 - magnitude * 0.75)}" fill="#fff6dc" stroke="none"/>`;
    });
  const mansionStars = MANSION_STARS.map((hip) => stars.find(([number]) => number === hip));
  const mansions = mansionStars
    .filter((star) => star !== undefined)
    .map(([, ascension]) => ray(ascension / 360, radiusOf(55), 366, 'opacity=".28"'));
  const tilt = radiusOf(66.56);
  return [
    `<path d="M${milkyWay(radiusOf).join('L')}" stroke="#b9c8ff" stroke-width="46" opacity=".2" filter="url(#soft)" clip-path="url(#sky)"/>`,
    ...mansions,
    ...[55, 0, -55].map((declination) => circle(radiusOf(declination), 'opacity=".55"')),
    `<circle cx="${-tilt}" r="${radiusOf(0)}" stroke="#e8a35c" opacity=".7"/>`,
    figure(DIPPER),
    figure(ORION),
    ...points,
  ].join('');
}

/** Returns the center line of the Milky Way from its northern to its southern end. */
function milkyWay(radiusOf: (declination: number) => number) {
  const radians = (degrees: number) => (degrees / 360) * TURN;
  const poleAscension = radians(192.86);
  const poleDeclination = radians(27.13);
  const node = radians(122.93);
  return Array.from({ length: 181 }, (_, i) => {
    const along = node - (i / 180) * TURN;
    const declination = Math.asin(Math.cos(poleDeclination) * Math.cos(along));
    const ascension =
      poleAscension + Math.atan2(Math.sin(along), -Math.sin(poleDeclination) * Math.cos(along));
    return pointAt(ascension / TURN, radiusOf((declination / TURN) * 360));
  });
}

const IMAGES: CarouselImage[] = [
  { background: ['#2b4a9c', '#0c1533'], verse: ['观乎天文', '以察时变'], diagram: starChart() },
  {
    background: ['#8c2f28', '#32100f'],
    verse: ['易有太极', '是生两仪'],
    diagram: hexagramCircle(),
  },
  { background: ['#1f6a5c', '#0a211d'], verse: ['惟王建国', '辨方正位'], diagram: compassPlate() },
];

const font = resolve('node_modules/@fontsource-variable/noto-serif-sc/index.css');
const htmlOf = ({
  background: [inner, outer],
  verse,
  diagram,
}: CarouselImage) => `<!doctype html><meta charset="utf-8">
<link rel="stylesheet" href="file://${font}">
<style>
  body { margin: 0; width: ${WIDTH}px; height: ${HEIGHT}px; overflow: hidden; background: radial-gradient(circle at 68% 50%, ${inner}, ${outer} 75%); font-family: "Noto Serif SC Variable", serif; color: ${GOLD}; }
  svg { position: absolute; inset: 0; fill: none; stroke: ${GOLD}; }
  text { fill: ${GOLD}; stroke: none; text-anchor: middle; dominant-baseline: central; font-weight: 600; }
  p { position: absolute; top: 232px; margin: 0; writing-mode: vertical-rl; line-height: 1; }
  p:first-of-type { left: 196px; font-size: 96px; font-weight: 900; }
  p:last-of-type { left: 104px; padding-top: 96px; font-size: 56px; letter-spacing: .12em; opacity: .8; }
  i { position: absolute; left: 108px; top: 240px; padding: 7px 6px; border-radius: 6px; background: #b8352a; color: #fff; font: 700 20px/1.15 "Noto Serif SC Variable"; writing-mode: vertical-rl; }
</style>
<svg viewBox="0 0 ${WIDTH} ${HEIGHT}"><filter id="soft"><feGaussianBlur stdDeviation="14"/></filter><clipPath id="sky"><circle r="366"/></clipPath>
<g transform="translate(800 ${HEIGHT / 2}) scale(.86)">${diagram}</g></svg>
<p>${verse[0]}</p><i>演示</i><p>${verse[1]}</p>`;

const folder = mkdtempSync(join(tmpdir(), 'carousel-'));
const browser = await chromium.launch({ executablePath: findBrowser('Chromium') });
const page = await browser.newPage({ viewport: { width: WIDTH, height: HEIGHT } });
for (const [i, carouselImage] of IMAGES.entries()) {
  const file = join(folder, `${i}.html`);
  writeFileSync(file, htmlOf(carouselImage));
  await page.goto(`file://${file}`);
  await page.evaluate(() => document.fonts.ready);
  const png = (await page.screenshot()).toString('base64');
  const webp = await page.evaluate(async (data) => {
    const image = new Image();
    image.src = `data:image/png;base64,${data}`;
    await image.decode();
    const canvas = Object.assign(document.createElement('canvas'), {
      width: image.width,
      height: image.height,
    });
    canvas.getContext('2d')!.drawImage(image, 0, 0);
    return canvas.toDataURL('image/webp', 0.86).split(',')[1];
  }, png);
  writeFileSync(`server/sample_shop/carousel/${i + 1}.webp`, Buffer.from(webp, 'base64'));
}
await browser.close();
rmSync(folder, { recursive: true });
