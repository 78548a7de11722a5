import { mod } from '../../../calendar_core/core/numbers';

// A ring of 360 degrees has parts of different widths, such as palaces and mansions.

export interface RingPlace {
  readonly index: number;
  readonly degree: number;
}

/** Returns the part of a ring at a position, and the degree within it. */
export function ringPlaceAt(widths: readonly number[], position: number): RingPlace {
  let rest = mod(position, 360);
  for (let index = 0; index < widths.length - 1; index++) {
    if (rest < widths[index]) return { index, degree: rest };
    rest -= widths[index];
  }
  return { index: widths.length - 1, degree: rest };
}

/** Sums the widths of `count` adjacent parts from `first` on. */
export function sumWidths(widths: readonly number[], first: number, count: number): number {
  let sum = 0;
  for (let i = 0; i < count; i++) sum += widths[mod(first + i, widths.length)];
  return sum;
}
