import { type Ball, type Label, type Layer, type Point, polar, WHEEL_SIZE } from './pen';

/** The size at which a wheel is shown. */
export interface DisplaySize {
  /** Width of the whole wheel at zoom 1, in CSS pixels. */
  side: number;
  zoom: number;
}

/**
 * Lays out a layer of the wheel for a size: balls side by side, and texts large enough to be read,
 * as far as they fit. Earlier texts take precedence; `TextStyle` describes which texts grow, move
 * or are omitted.
 */
export function fitLabels(layer: Layer, size: DisplaySize) {
  const radius = ballRadius(size);
  const balls = spreadBalls(layer.balls, radius);
  const shown = removeOverlapping(
    layer.labels.map((label) => ({
      ...label,
      x: startOf(label, size),
      size: shownSize(label, size),
    })),
  );
  const fixedSizeLabels = shown.filter(({ hasFixedSize }) => hasFixedSize);
  if (fixedSizeLabels.length === 0) return { balls, radius, labels: shown };

  const labels = shown.filter(({ hasFixedSize }) => !hasFixedSize);
  const taken = [
    ...balls.map(({ x, y }) => ({ x, y, halfWidth: radius, halfHeight: radius })),
    ...labels.map(boxOf),
  ];
  for (const label of fixedSizeLabels.map(moveAside)) {
    const box = boxOf(label);
    if (taken.some((other) => overlaps(box, other))) continue;
    taken.push(box);
    labels.push(label);
  }
  return { balls, radius, labels };
}

/**
 * Maximum factor by which a text may outgrow its place in the wheel to be readable, before it would
 * touch its neighbors.
 */
const MAX_GROWTH = 1.2;

/**
 * Returns the size of a text in wheel units. None is omitted: if a ring is too small to be read,
 * its texts show that there is something to zoom into.
 */
function shownSize(
  { size, pixelRange, hasFixedSize, hidesOnOverlap }: Label,
  { side, zoom }: DisplaySize,
): number {
  if (!pixelRange) return size;
  const unit = side / WHEEL_SIZE;
  const [minPixels, maxPixels] = pixelRange;
  const makesRoom = hasFixedSize || hidesOnOverlap;
  const min = makesRoom ? minPixels : Math.min(minPixels, MAX_GROWTH * size * unit);
  const shown = clamp(size * unit, min, maxPixels) / unit;
  return hasFixedSize ? shown / zoom : shown;
}

const GAP_IN_RING = 5;

/** Omits ages and similar texts that would touch an earlier one in their ring. */
function removeOverlapping(labels: readonly Label[]) {
  const ring: (Point & { width: number })[] = [];
  return labels.filter(({ x, y, text, size, hidesOnOverlap }) => {
    if (!hidesOnOverlap) return true;
    const width = textWidth(text) * size;
    const hasRoom = ring.every(
      (other) => Math.hypot(other.x - x, other.y - y) > (width + other.width) / 2 + GAP_IN_RING,
    );
    if (hasRoom) ring.push({ x, y, width });
    return hasRoom;
  });
}

const GAP_IN_LINE = 0.4;

/** Returns the start of a text, which follows the previous one in its line. */
const startOf = ({ x, after }: Label, size: DisplaySize): number =>
  after ? startOf(after, size) + (after.text.length + GAP_IN_LINE) * shownSize(after, size) : x;

const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max);

/** Returns a radius that is readable on a phone and the same at every zoom. */
function ballRadius({ side, zoom }: DisplaySize) {
  const unit = side / WHEEL_SIZE;
  return clamp(14 * unit, 8.5, 13) / unit / zoom;
}

interface Box extends Point {
  halfWidth: number;
  halfHeight: number;
}

/** Returns the width of a text relative to its font size. Digits and Latin letters are narrower. */
export const textWidth = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > '\u2e80' ? 1 : 0.58), 0);

const LINE_HEIGHT = 1.1;

/** Returns the axis-aligned box around a text, which may itself be rotated. */
const boxOf = ({ text, size, x, y, turn = 0 }: Label): Box => {
  const along = polar(turn, (size * LINE_HEIGHT) / 2);
  const across = Math.abs(along.x);
  const down = Math.abs(along.y);
  const length = textWidth(text);
  return { x, y, halfWidth: length * across + down, halfHeight: length * down + across };
};

const overlaps = (one: Box, other: Box) =>
  Math.abs(one.x - other.x) < one.halfWidth + other.halfWidth &&
  Math.abs(one.y - other.y) < one.halfHeight + other.halfHeight;

/** Moves a text beside its position instead of onto it. */
function moveAside(label: Label): Label {
  if (label.offsetAngle === undefined) return label;
  const { halfWidth, halfHeight } = boxOf(label);
  const { x, y } = polar(label.offsetAngle, 1);
  const away = label.size * 0.3;
  return { ...label, x: label.x + x * (halfWidth + away), y: label.y + y * (halfHeight + away) };
}

const ITERATIONS = 40;

/** Moves balls apart until they no longer overlap. */
function spreadBalls(balls: readonly Ball[], radius: number): Ball[] {
  const places = balls.map((ball) => ({ ...ball }));
  for (let round = 0; round < ITERATIONS; round++) {
    for (const [i, one] of places.entries()) {
      for (const other of places.slice(i + 1)) partBalls(one, other, radius * 2.1);
    }
  }
  return places;
}

function partBalls(one: { x: number; y: number }, other: { x: number; y: number }, apart: number) {
  const x = other.x - one.x || 0.01;
  const y = other.y - one.y;
  const distance = Math.hypot(x, y);
  if (distance >= apart) return;
  const push = (apart - distance) / 2 / distance;
  one.x -= x * push;
  one.y -= y * push;
  other.x += x * push;
  other.y += y * push;
}
