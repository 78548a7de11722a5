import { mod, toRadians } from '../../../calendar_core/core/numbers';
import { toDegrees } from '../../../calendar_core/ephemeris/frame';
import { buildSkyChartData, type GridLine, SKY_SECTORS, type SkyChartData } from '../sky_chart';
import type { ProjectedGroup } from '../star_catalogue';
import { type LineStyle, type Pen, type Point, polar, type TextStyle } from './pen';
import type { Wheel } from './ring_steps';

/** The night is dark in both themes. */
const NIGHT = '#212153';
const FRAME: LineStyle = { colour: '#00aa55', width: 1.5 };
const HOURS: LineStyle = { colour: '#ffffff38', width: 1 };
const FIGURES: LineStyle = { colour: '#ffffff80', width: 1 };
const ECLIPTIC: LineStyle = { colour: '#ffe14d', width: 1.5 };
const HORIZON: LineStyle = { colour: '#ffffffa0', width: 1 };
const STAR = '#e9f7ff';
const GLOW = '#6f86ff40';
const BODY_COLOURS = [
  '#ffc83d',
  '#f1f4fb',
  '#6db6ff',
  '#ffe9a6',
  '#ff7a5c',
  '#6fdc9c',
  '#d9a066',
  ...Array(4).fill('#7ff0f5'),
];

/** Of the sky chart, whose equator lies at 600: the sky is half as large as its frame, so that it is all in sight. */
const EQUATOR = 300;
const SKY_SCALE = EQUATOR / 600;
/** Stars beyond it belong to the far south. */
const EDGE = 478;
const RIM = 500;

/** 星官政余: the sky around the pole with the asterisms, the ecliptic and the bodies. */
export function drawSkyMap(wheel: Wheel) {
  const { pen, model, request } = wheel;
  const sky = buildSkyChartData(model, request.owner.latitude ?? 0);
  const place = skyPlaces(sky.ring.layerRotation);
  pen.disc(800, NIGHT);
  pen.circle(EQUATOR, FRAME);
  hours(pen, sky);
  for (const group of sky.asterisms) asterism(pen, group, place);
  ecliptic(pen, sky, place);
  const turnedBack = skyPlaces(-90);
  for (const line of sky.gridLines) horizon(pen, line, turnedBack);
  names(pen, sky, place);
  for (const [i, { name, point }] of sky.planets.entries()) {
    pen.ball({ name, colour: BODY_COLOURS[i], isHidden: i >= 7, ...place(point) });
  }
  sectors(pen, sky);
  pen.dot({ x: 0, y: 0 }, 4, '#ff6b5e');
}

type Places = (point: Point) => Point;

/** From the sky chart to the wheel, turned by an angle. */
function skyPlaces(turn: number): Places {
  const [sine, cosine] = [Math.sin(toRadians(turn)), Math.cos(toRadians(turn))];
  return ({ x, y }) => ({ x: (x * cosine - y * sine) * SKY_SCALE, y: (x * sine + y * cosine) * SKY_SCALE });
}

const isInSight = ({ x, y }: Point) => Math.hypot(x, y) < EDGE;
const angleOf = ({ x, y }: Point) => toDegrees(Math.atan2(y, x));

/** Through the determinant stars of the mansions, and between the twelve parts. */
function hours(pen: Pen, { ring }: SkyChartData) {
  for (const { outer } of ring.spokes) pen.spoke(angleOf(outer) + ring.layerRotation, [EQUATOR, EDGE], HOURS);
  for (let part = 0; part < 12; part++) pen.spoke(ring.sectorLineRotation + part * 30, [EQUATOR, EDGE], FRAME);
  pen.spoke(angleOf(ring.ziSpoke.outer) + ring.layerRotation, [EQUATOR, EDGE], { colour: '#9d8cff', width: 3 });
}

const brightnessOf = ({ points }: ProjectedGroup) => Math.min(...points.map(({ entry }) => entry.mag ?? 9));

function asterism(pen: Pen, { points }: ProjectedGroup, place: Places) {
  const stars = points.flatMap(({ entry, point }) =>
    entry.mag === undefined ? [] : [{ magnitude: entry.mag, at: place(point) }],
  );
  for (const [i, { at, magnitude }] of stars.entries()) {
    if (!isInSight(at)) continue;
    const next = stars[i + 1]?.at;
    if (next && isInSight(next)) pen.line([at, next], FIGURES);
    const radius = Math.max(0.8, 3.3 - magnitude * 0.5);
    if (magnitude < 2.5) pen.dot(at, radius * 2.2, GLOW);
    pen.dot(at, radius, STAR);
  }
}

function ecliptic(pen: Pen, { solarTerms }: SkyChartData, place: Places) {
  const points = solarTerms.map(({ point }) => place(point));
  pen.line(smooth([points.at(-1)!, ...points, points[0], points[1]]), ECLIPTIC);
  for (const point of points) pen.dot(point, 2.6, ECLIPTIC.colour);
}

const STEPS = 8;

/** A curve through points; it leaves out the first and the last part. */
function smooth(points: readonly Point[]): Point[] {
  const curve: Point[] = [];
  for (let i = 1; i < points.length - 2; i++) {
    const [a, b, c, d] = points.slice(i - 1, i + 3);
    for (let step = 0; step <= STEPS; step++) {
      const t = step / STEPS;
      const at = (axis: 'x' | 'y') => {
        const [p, q, r, s] = [a[axis], b[axis], c[axis], d[axis]];
        return 0.5 * (((3 * (q - r) + s - p) * t + 2 * p - 5 * q + 4 * r - s) * t * t + (r - p) * t + 2 * q);
      };
      curve.push({ x: at('x'), y: at('y') });
    }
  }
  return curve;
}

function horizon(pen: Pen, { points, labels }: GridLine, place: Places) {
  let part: Point[] = [];
  for (const point of [...points.map(place), undefined]) {
    if (point && isInSight(point)) {
      part.push(point);
      continue;
    }
    if (part.length > 1) pen.line(part, HORIZON);
    part = [];
  }
  for (const { point, text } of labels) {
    if (isInSight(place(point))) pen.write(text, place(point), { ...nameStyle(10, '#ffffff'), beside: 270 });
  }
}

const nameStyle = (size: number, colour: string): TextStyle => ({
  size,
  colour,
  pixels: [size, size],
  isSteady: true,
  rim: NIGHT,
});

/** The weightiest first, since later ones give way. */
function names(pen: Pen, { asterisms, solarTerms }: SkyChartData, place: Places) {
  const write = (text: string, point: Point, style: TextStyle) => {
    const at = place(point);
    if (Math.hypot(at.x, at.y) < EDGE - 18) pen.write(text, at, style);
  };
  const groups = asterisms.filter(({ group }) => group.shape === 'circle');
  const [walls, stars] = ['rect', 'plain'].map((shape) => asterisms.find(({ group }) => group.shape === shape));
  // Single characters only repeat the names of the walls.
  for (const { entry, point } of walls?.points ?? []) {
    if (entry.text.length > 1) write(entry.text, point, { ...nameStyle(13, '#ff9b8f'), bold: true });
  }
  const byBrightness = groups.sort((one, other) => brightnessOf(one) - brightnessOf(other));
  const label = ({ points }: ProjectedGroup, style: TextStyle) => {
    const name = points.find(({ entry }) => entry.key === 'name');
    if (name) write(name.entry.text, name.point, style);
  };
  for (const group of byBrightness) if (group.isMansion) label(group, { ...nameStyle(13, '#ffb3a8'), bold: true });
  for (const { name, point } of solarTerms) {
    write(name, point, { ...nameStyle(10, '#ffe98a'), beside: angleOf(place(point)) });
  }
  for (const group of byBrightness) if (!group.isMansion) label(group, nameStyle(11, '#d5dcff'));
  for (const { entry, point } of stars?.points ?? []) write(entry.text, point, nameStyle(10, '#aab4e8'));
}

/** Where the four texts of a part stand in it, and how large. */
const SECTOR_TEXTS = [
  [3, 16, '#ffffff'],
  [9, 16, '#ff8f85'],
  [15, 21, '#ffffff'],
  [23.5, 16, '#ff8f85'],
] as const;

/** The twelve 星次 with their signs, branches and regions. */
function sectors(pen: Pen, { ring, mirror }: SkyChartData) {
  const first = ring.layerRotation + (mirror ? ring.offset - 60 : 30 - ring.offset);
  pen.beginLayer();
  for (const [place, texts] of SKY_SECTORS.entries()) {
    const from = first + (mirror ? -30 : 30) * place;
    pen.area([EDGE, RIM], [from, from + 30], '#4a4a80');
    for (const part of [0, 12]) pen.area([EDGE, RIM], [from + part, from + part + 6], '#34346a');
    for (const [i, [at, size, colour]] of SECTOR_TEXTS.entries()) {
      const turn = mod(from + at - 90, 360);
      pen.write(texts[i], polar(from + at, (EDGE + RIM) / 2), { size, colour, bold: true, turn });
    }
  }
}
