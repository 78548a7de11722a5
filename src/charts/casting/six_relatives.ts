import type { FiveElement } from '../../calendar_core/core/cycle';
import { elementSteps } from './elements';

/** 六亲, indexed by `elementSteps`. */
export const SIX_RELATIVES = ['兄弟', '子孙', '妻财', '官鬼', '父母'] as const;
export type SixRelative = (typeof SIX_RELATIVES)[number];

/** Returns the relation of a line or branch to a palace or stem, by their elements. */
export const sixRelativeOf = (palace: FiveElement, line: FiveElement): SixRelative =>
  SIX_RELATIVES[elementSteps(palace, line)];
