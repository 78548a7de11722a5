import type { ReactNode } from 'react';
import type { BirthRecord } from './birth_records';

/** What the library of people needs from the saved charts, which are in a higher layer. */
export interface PersonChartsProvider {
  /** Renders the charts of a person on their page, below the details. */
  show(person: BirthRecord): ReactNode;
  /** Returns the ids of charts that belong to no other person in the library. */
  idsOf(person: BirthRecord): string[];
  /** Resolves to whether all of them were deleted. */
  delete(ids: string[]): Promise<boolean>;
}
