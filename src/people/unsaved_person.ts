import type { JsonObject } from '../app/json';
import { UnsavedWork } from '../app/shell/unsaved_work';

/** A person as the device keeps them until they are saved. */
export interface UnsavedPerson {
  person: JsonObject;
  /** The stored person that was opened. */
  edited?: JsonObject;
}

export const UNSAVED_PEOPLE_KEY = 'unsaved_people';

export const unsavedPerson = () => new UnsavedWork<UnsavedPerson>(UNSAVED_PEOPLE_KEY);
