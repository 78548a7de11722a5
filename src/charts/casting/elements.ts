import { ELEMENTS, type FiveElement } from '../../calendar_core/core/cycle';

/**
 * Returns what the second element is to the first: 0 the same, 1 made by it, 2 overcome by it, 3
 * overcomes it, 4 makes it.
 */
export const elementSteps = (from: FiveElement, to: FiveElement) =>
  (ELEMENTS.indexOf(to) - ELEMENTS.indexOf(from) + 5) % 5;

export const overcomes = (a: FiveElement, b: FiveElement) => elementSteps(a, b) === 2;

export const elementAfter = (element: FiveElement, steps: number) =>
  ELEMENTS[(ELEMENTS.indexOf(element) + steps) % 5];
