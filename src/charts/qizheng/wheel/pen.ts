import { mod, toRadians } from '../../../calendar_core/core/numbers';

/** Wheels are drawn in units of their own: 1040 across, the centre is the origin, y grows downwards. */
export const WHEEL_SIZE = 1040;

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Angles run clockwise from the right, in degrees. */
export const polar = (angle: number, radius: number): Point => ({
  x: radius * Math.cos(toRadians(angle)),
  y: radius * Math.sin(toRadians(angle)),
});

export type Span = readonly [from: number, to: number];

/** A part of a ring. */
interface Area {
  colour: string;
  radii: Span;
  angles: Span;
}

/** Closed outlines; one within another is a hole. */
interface Shape {
  colour: string;
  outlines: readonly (readonly Point[])[];
}

export interface LineStyle {
  colour: string;
  width: number;
  dash?: readonly number[];
}

interface Arc {
  centre: Point;
  radius: number;
}

/** All lines of one look; they are drawn as one path. */
interface Lines extends LineStyle {
  paths: (readonly Point[])[];
  circles: Arc[];
}

interface Dot extends Arc {
  colour: string;
}

export interface TextStyle {
  size: number;
  colour: string;
  bold?: boolean;
  align?: 'left' | 'right';
  /** Degrees by which it is turned; else it stands upright. */
  turn?: number;
  /** A rim around the characters, so that no line crosses them. */
  rim?: string;
  /** On the screen it is at least and at most so many pixels high while the wheel has its usual size. */
  pixels?: Span;
  /** Doesn't grow with the wheel, and is left out where it would cover what was written before it. */
  isSteady?: boolean;
  /** The direction in which a steady text stands beside its place. */
  beside?: number;
  /** Left out where it would touch another such text of its ring that was written before it. */
  yields?: boolean;
  /** The text before it in its line; it stands next to it at any size. */
  after?: Label;
}

export interface Label extends TextStyle, Point {
  text: string;
}

/** A body in the sky: a ball with its name on it that doesn't grow with the wheel. */
export interface Ball extends Point {
  name: string;
  colour: string;
  /** Seen by no eye: only an outline. */
  isHidden: boolean;
}

/** What is drawn one upon the other: grounds, lines, dots, texts, balls. */
export interface Layer {
  areas: Area[];
  shapes: Shape[];
  lines: Map<string, Lines>;
  dots: Dot[];
  labels: Label[];
  balls: Ball[];
}

const emptyLayer = (): Layer => ({ areas: [], shapes: [], lines: new Map(), dots: [], labels: [], balls: [] });

/** A part of a wheel that answers fingers. */
export interface HitRegion {
  radii: Span;
  angles: Span;
  of: 'ages' | 'palace' | 'centre' | '本命' | '流年' | '天盘';
  /** From 子 on, where the part belongs to one. */
  branch?: number;
}

const WHOLE: Span = [0, 360];

/** Notes down what a painter draws, so that it can be painted at any size, and where fingers find it. */
export class Pen {
  readonly layers: Layer[] = [emptyLayer()];
  private readonly hitRegions: HitRegion[] = [];

  addHitRegion(of: HitRegion['of'], radii: Span, angles: Span = WHOLE, branch?: number) {
    this.hitRegions.push({ of, radii, angles, branch });
  }

  hitTest(radius: number, angle: number): HitRegion | undefined {
    return this.hitRegions.find(
      ({ radii: [inner, outer], angles: [from, to] }) =>
        inner <= radius && radius < outer && mod(angle - from, 360) < to - from,
    );
  }

  /** What is drawn from now on covers what was drawn before. */
  beginLayer() {
    this.layers.push(emptyLayer());
  }

  private get layer() {
    return this.layers[this.layers.length - 1];
  }

  area(radii: Span, angles: Span, colour: string) {
    this.layer.areas.push({ colour, radii, angles });
  }

  shape(outlines: Shape['outlines'], colour: string) {
    this.layer.shapes.push({ outlines, colour });
  }

  disc(radius: number, colour: string) {
    this.area([0, radius], WHOLE, colour);
  }

  dot(centre: Point, radius: number, colour: string) {
    this.layer.dots.push({ centre, radius, colour });
  }

  circle(radius: number, style: LineStyle, centre: Point = { x: 0, y: 0 }) {
    this.linesOf(style).circles.push({ centre, radius });
  }

  line(points: readonly Point[], style: LineStyle) {
    this.linesOf(style).paths.push(points);
  }

  /** A line that points to the centre, at an angle. */
  spoke(angle: number, span: Span, style: LineStyle) {
    this.spokes([angle], span, style);
  }

  spokes(angles: readonly number[], [from, to]: Span, style: LineStyle) {
    const { paths } = this.linesOf(style);
    for (const angle of angles) paths.push([polar(angle, from), polar(angle, to)]);
  }

  write(text: string, at: Point, style: TextStyle) {
    if (text.trim()) this.layer.labels.push({ text, x: at.x, y: at.y, ...style });
  }

  ball(ball: Ball) {
    this.layer.balls.push(ball);
  }

  private linesOf(style: LineStyle) {
    const { lines } = this.layer;
    const key = `${style.colour} ${style.width} ${style.dash}`;
    if (!lines.has(key)) lines.set(key, { ...style, paths: [], circles: [] });
    return lines.get(key)!;
  }
}
