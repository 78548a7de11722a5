import type { FiveElement } from '../../calendar_core/core/cycle';
import { elementSteps } from './elements';

export const SIX_RELATIVES = ['兄弟', '子孙', '妻财', '官鬼', '父母'] as const;
export type SixRelative = (typeof SIX_RELATIVES)[number];

/** What a line of this element is to a palace of that element. */
export const sixRelativeOf = (palace: FiveElement, line: FiveElement): SixRelative =>
  SIX_RELATIVES[elementSteps(palace, line)];
