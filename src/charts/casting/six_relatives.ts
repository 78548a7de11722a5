import type { FiveElement } from '../../calendar_core/core/cycle';
import { elementSteps } from './elements';

/** 六亲, by the steps from one element to another. */
export const SIX_RELATIVES = ['兄弟', '子孙', '妻财', '官鬼', '父母'] as const;
export type SixRelative = (typeof SIX_RELATIVES)[number];

/** What a line, or a branch, of one element is to a palace, or a stem, of another. */
export const sixRelativeOf = (palace: FiveElement, line: FiveElement): SixRelative =>
  SIX_RELATIVES[elementSteps(palace, line)];
