import { showSavedLocallyToast } from '../../app/ui/show_saved_locally_toast';
import { ToastService } from '../../app/ui/toast';
import type { Gender } from '../../calendar_core/core/cycle';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import {
  type BirthPlace,
  BirthRecord,
  birthRecords,
  uniqueTimeIdText,
} from '../../people/birth_records';

/** A person as typed into a form. */
interface TypedBirth {
  name: string;
  gender: Gender;
  birthTime: LocalDateTime;
  place: BirthPlace;
}

/**
 * Saves people who are typed into a form to the library. Known ones, perhaps with another birth,
 * are corrected and not added again.
 */
export class PersonUpsert {
  /** The person whom this form has added or corrected, until another name is typed. */
  private storedId = '';

  reset() {
    this.storedId = '';
  }

  /** Returns namesakes with another birth who may be meant. Only the user knows. */
  findCandidates(typed: TypedBirth, pickedId?: string): BirthRecord[] {
    if (this.withSameBirth(typed).length || this.storedWithOtherHour(typed)) return [];
    return this.namesakes(typed).filter(
      ({ id, birthDate }) =>
        [pickedId, this.storedId].includes(id) || isSameDay(birthDate, typed.birthTime),
    );
  }

  /**
   * Returns the person whom this form has stored with another hour. One with another day may be a
   * namesake.
   */
  storedWithOtherHour(typed: TypedBirth) {
    return this.namesakes(typed).find(
      ({ id, birthDate }) => id === this.storedId && isSameDay(birthDate, typed.birthTime),
    );
  }

  /** Adds or corrects a person in the library. Errors are reported, but don't prevent the chart. */
  async store(typed: TypedBirth, corrected?: BirthRecord) {
    const { name, gender, birthTime, place } = typed;
    if (corrected) this.storedId = corrected.id;
    const known = this.withSameBirth(typed);
    if (known.some(({ fullAddress }) => !place.fullAddress || fullAddress === place.fullAddress)) {
      return;
    }
    const birth = { gender, birthDate: birthTime, ...place };
    const stored = known.length ? known.find(({ fullAddress }) => !fullAddress) : corrected;
    if (!stored) this.storedId = uniqueTimeIdText();
    const category = birthRecords.groups[0] ?? '其他';
    const saving = stored
      ? birthRecords.update(stored.id, birth)
      : birthRecords.save(
          new BirthRecord({ id: this.storedId, name: name.trim(), category, ...birth }),
        );
    if (await saving) showSavedLocallyToast('已保存到命库');
    else ToastService.error(birthRecords.errorText('保存到命库失败'));
  }

  private namesakes({ name }: TypedBirth) {
    return birthRecords.loadAll().filter((person) => person.name === name.trim());
  }

  private withSameBirth(typed: TypedBirth) {
    const { gender, birthTime } = typed;
    return this.namesakes(typed).filter(
      (person) => person.gender === gender && person.birthDate?.equals(birthTime),
    );
  }
}

export const isSameDay = (a?: LocalDateTime, b?: LocalDateTime) =>
  a?.date.dayNumber === b?.date.dayNumber;
