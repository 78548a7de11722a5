import type { FiveElement } from '../../calendar_core/core/cycle';

const NAMES: Record<FiveElement, string> = { 木: 'wood', 火: 'fire', 土: 'earth', 金: 'metal', 水: 'water' };

/** The colour in which stems, branches and everything else of an element is shown, from 22 px on. */
export const elementColor = (element: FiveElement) => `var(--${NAMES[element]})`;

/** The same for smaller characters, those on tints, and as the ground of a text in `--on-element`. */
export const smallElementColor = (element: FiveElement) => `var(--${NAMES[element]}-small)`;
