import type { Ball, Label, Layer, Point } from './pen';

interface Box extends Point {
  halfWidth: number;
  halfHeight: number;
}

const ROUNDS = 40;
/** How wide a character is, in parts of its size; figures and Latin letters are narrower. */
const widthOf = (text: string) => [...text].reduce((sum, character) => sum + (character > '\u2e80' ? 1 : 0.58), 0);

export const boxOf = ({ text, x, y }: Label, size: number): Box => ({
  x,
  y,
  halfWidth: (widthOf(text) * size) / 2,
  halfHeight: size / 2,
});

const touches = (a: Box, b: Box) =>
  Math.abs(a.x - b.x) < a.halfWidth + b.halfWidth && Math.abs(a.y - b.y) < a.halfHeight + b.halfHeight;

/** Moves balls apart until they lie side by side. */
export function spreadBalls(balls: readonly Ball[], radius: number): Ball[] {
  const places = balls.map((ball) => ({ ...ball }));
  for (let round = 0; round < ROUNDS; round++) {
    for (const [i, one] of places.entries()) {
      for (const other of places.slice(i + 1)) {
        const [x, y] = [other.x - one.x || 0.01, other.y - one.y];
        const distance = Math.hypot(x, y);
        const push = (2.1 * radius - distance) / 2 / distance;
        if (push <= 0) continue;
        one.x -= x * push;
        one.y -= y * push;
        other.x += x * push;
        other.y += y * push;
      }
    }
  }
  return places;
}

/** The steady texts that have room, in the order in which they were written. */
export function fitLabels({ labels }: Layer, balls: readonly Ball[], radius: number, sizeOf: (label: Label) => number) {
  const taken: Box[] = balls.map(({ x, y }) => ({ x, y, halfWidth: radius, halfHeight: radius }));
  return labels.flatMap((label) => {
    if (!label.isSteady) return [label];
    const placed = moveAside(label, sizeOf(label));
    const box = boxOf(placed, sizeOf(label) * 1.1);
    if (taken.some((other) => touches(box, other))) return [];
    taken.push(box);
    return [placed];
  });
}

function moveAside(label: Label, size: number): Label {
  if (label.beside === undefined) return label;
  const angle = (label.beside * Math.PI) / 180;
  const { halfWidth, halfHeight } = boxOf(label, size);
  return {
    ...label,
    x: label.x + Math.cos(angle) * (halfWidth + size * 0.3),
    y: label.y + Math.sin(angle) * (halfHeight + size * 0.3),
  };
}
