import type { JsonObject } from '../app/json';
import { UnsavedWorkBackup } from '../app/shell/unsaved_work';

/** Unsaved input about a person, as stored on the device. */
export interface UnsavedPerson {
  person: JsonObject;
  /** The stored person as opened in the form. */
  edited?: JsonObject;
}

export const UNSAVED_PEOPLE_KEY = 'unsaved_people';

export const createUnsavedPersonBackup = () =>
  new UnsavedWorkBackup<UnsavedPerson>(UNSAVED_PEOPLE_KEY);
