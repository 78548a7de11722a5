import type { FiveElement } from '../../calendar_core/core/cycle';

const NAMES: Record<FiveElement, string> = {
  木: 'wood',
  火: 'fire',
  土: 'earth',
  金: 'metal',
  水: 'water',
};

/** Returns the color of an element's stems, branches and other texts, from 22px on. */
export const elementColor = (element: FiveElement) => `var(--${NAMES[element]})`;

/** Returns the color for small characters, those on tints and the background of `--on-element`. */
export const smallElementColor = (element: FiveElement) => `var(--${NAMES[element]}-small)`;
