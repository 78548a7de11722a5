import { toRadians } from '../../../calendar_core/core/numbers';
import { fitLabels, spreadBalls } from './fit_sky';
import { type Ball, type Label, type Layer, type Pen, type Span, WHEEL_SIZE } from './pen';

/** Which part of a wheel a canvas shows. */
export interface View {
  /** Pixels of the screen that the whole wheel is wide at its usual size, and how often it is enlarged. */
  side: number;
  zoom: number;
  /** Where the left upper corner of the canvas lies on the enlarged wheel, in pixels of the screen. */
  left: number;
  top: number;
  /** Pixels of the device for one of the screen. */
  density: number;
  font: string;
}

/** Smaller texts can't be read; they appear as soon as the wheel is enlarged. */
const SMALLEST_TEXT = 6;
/** From the middle of a character down to the line it stands on, in parts of its size. */
const BASELINE = 0.37;

export function paintWheel(context: CanvasRenderingContext2D, pen: Pen, view: View) {
  const { side, zoom, left, top, density } = view;
  const scale = (side * zoom * density) / WHEEL_SIZE;
  const middle = (side * zoom) / 2;
  context.setTransform(1, 0, 0, 1, 0, 0);
  context.clearRect(0, 0, context.canvas.width, context.canvas.height);
  context.setTransform(scale, 0, 0, scale, (middle - left) * density, (middle - top) * density);
  for (const layer of pen.layers) paintLayer(context, layer, view);
}

function paintLayer(context: CanvasRenderingContext2D, layer: Layer, view: View) {
  for (const { colour, radii, angles } of layer.areas) {
    context.fillStyle = colour;
    ringPart(context, radii, angles);
    context.fill();
  }
  for (const { colour, width, dash = [], paths, circles } of layer.lines.values()) {
    context.strokeStyle = colour;
    context.lineWidth = width;
    context.setLineDash([...dash]);
    context.beginPath();
    for (const [first, ...rest] of paths) {
      context.moveTo(first.x, first.y);
      for (const { x, y } of rest) context.lineTo(x, y);
    }
    for (const { centre, radius } of circles) {
      context.moveTo(centre.x + radius, centre.y);
      context.arc(centre.x, centre.y, radius, 0, 2 * Math.PI);
    }
    context.stroke();
  }
  for (const { centre, radius, colour } of layer.dots) {
    context.fillStyle = colour;
    context.beginPath();
    context.arc(centre.x, centre.y, radius, 0, 2 * Math.PI);
    context.fill();
  }
  const radius = ballRadius(view);
  const balls = spreadBalls(layer.balls, radius);
  const labels = layer.labels.some(({ isSteady }) => isSteady)
    ? fitLabels(layer, balls, radius, (label) => shownSize(label, view)!)
    : layer.labels;
  for (const label of labels) paintLabel(context, label, view);
  for (const ball of balls) paintBall(context, ball, radius, view);
}

/** Large enough to be read on a phone; the same at every zoom. */
const ballRadius = ({ side, zoom }: View) => {
  const unit = side / WHEEL_SIZE;
  return Math.min(Math.max(14 * unit, 8.5), 13) / unit / zoom;
};

function paintBall(context: CanvasRenderingContext2D, ball: Ball, radius: number, view: View) {
  const { x, y, name, colour, isHidden } = ball;
  const light = context.createRadialGradient(x - radius / 3, y - radius / 3, radius / 6, x, y, radius);
  light.addColorStop(0, isHidden ? '#2c3a78' : '#ffffff');
  light.addColorStop(isHidden ? 1 : 0.45, isHidden ? '#141a44' : colour);
  context.fillStyle = light;
  context.strokeStyle = colour;
  context.lineWidth = radius / 8;
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fill();
  context.stroke();
  context.font = `600 ${radius * 1.3}px ${view.font}`;
  context.textAlign = 'center';
  context.fillStyle = isHidden ? colour : '#10163a';
  context.fillText(name, x, y + radius * 1.3 * BASELINE);
}

function ringPart(context: CanvasRenderingContext2D, [inner, outer]: Span, angles: Span) {
  const [from, to] = angles.map(toRadians);
  context.beginPath();
  context.arc(0, 0, outer, from, to);
  if (inner > 0) context.arc(0, 0, inner, to, from, true);
}

/** The size of a text in units of the wheel, or nothing where it is too small to be read. */
export function shownSize(label: Label, { side, zoom }: Pick<View, 'side' | 'zoom'>): number | undefined {
  const { size, pixels, isSteady } = label;
  const unit = side / WHEEL_SIZE;
  if (pixels) return Math.min(Math.max(size * unit, pixels[0]), pixels[1]) / unit / (isSteady ? zoom : 1);
  return size * unit * zoom < SMALLEST_TEXT ? undefined : size;
}

function paintLabel(context: CanvasRenderingContext2D, label: Label, view: View) {
  const size = shownSize(label, view);
  if (!size) return;
  const font = `${label.bold ? 600 : 400} ${size}px ${view.font}`;
  context.font = font;
  context.textAlign = label.align ?? 'center';
  context.fillStyle = label.colour;
  const drop = size * BASELINE;
  if (label.turn === undefined) {
    writeWithRim(context, label, label.x, label.y + drop, size);
    return;
  }
  context.save();
  context.translate(label.x, label.y);
  context.rotate(toRadians(label.turn));
  writeWithRim(context, label, 0, drop, size);
  context.restore();
}

function writeWithRim(context: CanvasRenderingContext2D, { text, rim }: Label, x: number, y: number, size: number) {
  if (rim) {
    context.strokeStyle = rim;
    context.lineWidth = size * 0.3;
    context.lineJoin = 'round';
    context.strokeText(text, x, y);
  }
  context.fillText(text, x, y);
}
