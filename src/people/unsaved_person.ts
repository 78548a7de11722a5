import type { JsonObject } from '../app/json';
import { UnsavedWork } from '../app/shell/unsaved';
import { preferences } from '../app/stores/preferences';

/** A person as the device keeps them until they are saved. */
export interface UnsavedPerson {
  person: JsonObject;
  /** The stored person that was opened. */
  edited?: JsonObject;
}

const PLACE = 'unsaved_people';

export const unsavedPerson = () => new UnsavedWork<UnsavedPerson>(PLACE);

export const hasUnsavedPeople = () => (preferences.getTextList(PLACE) ?? []).length > 0;
