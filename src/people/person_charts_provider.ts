import type { ReactNode } from 'react';
import type { BirthRecord } from './birth_records';

/** What the library of people needs of the saved charts, which it doesn't know itself. */
export interface PersonChartsProvider {
  /** Shows the charts on the page of a person, below their data. */
  show(person: BirthRecord): ReactNode;
  /** The ids of the charts that nobody else in the library has, too. */
  idsOf(person: BirthRecord): string[];
  /** Yields whether all of them are gone. */
  delete(ids: string[]): Promise<boolean>;
}
