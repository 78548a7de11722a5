import type { JsonObject } from '../app/json';
import { UnsavedWork } from '../app/shell/unsaved';

/** A person as the device keeps them until they are saved. */
export interface UnsavedPerson {
  person: JsonObject;
  /** The stored person that was opened. */
  edited?: JsonObject;
}

export const UNSAVED_PEOPLE = 'unsaved_people';

export const unsavedPerson = () => new UnsavedWork<UnsavedPerson>(UNSAVED_PEOPLE);
