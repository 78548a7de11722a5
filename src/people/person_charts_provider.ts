import type { ReactNode } from 'react';
import type { BirthRecord } from './birth_records';

/** Access to people's charts, implemented in a higher layer that the library must not import. */
export interface PersonChartsProvider {
  /** Renders the charts of a person on their page, below the details. */
  show(person: BirthRecord): ReactNode;
  /** Returns the ids of charts that belong to no other person in the library. */
  chartIdsOf(person: BirthRecord): string[];
  /** Resolves to whether all of them were deleted. */
  delete(ids: string[]): Promise<boolean>;
}
