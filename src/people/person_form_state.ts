import { runInAction } from 'mobx';
import { observe } from '../app/observe';
import { Lifetime } from '../app/ui/lifetime';
import { ToastService } from '../app/ui/toast';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';
import {
  type BirthPlace,
  BirthRecord,
  type BirthRecordStore,
  birthPillarsText,
  birthRecords,
  uniqueTimeIdText,
} from './birth_records';

const LONGEST_NAME = 50;

/** Adds a person, or edits the given one. */
export class PersonFormState {
  name: string;
  notes: string;
  gender: string;
  birthDate?: LocalDateTime;
  tag?: string;
  place: BirthPlace;
  saving = false;
  readonly life = new Lifetime();

  constructor(
    readonly edited?: BirthRecord,
    private readonly store: BirthRecordStore = birthRecords,
  ) {
    this.name = edited?.name ?? '';
    this.notes = edited?.notes ?? '';
    this.gender = edited?.gender ?? '男';
    this.birthDate = edited?.birthDate;
    this.tag = edited?.category;
    this.place = edited ? placeOf(edited) : {};
    observe(this);
  }

  get tags(): string[] {
    return this.store.groups;
  }

  get nameError(): string | undefined {
    return this.name.trim().length > LONGEST_NAME ? `姓名最多${LONGEST_NAME}个字` : undefined;
  }

  /** What must still be filled in. */
  get missing(): string[] {
    const needed = { 姓名: this.name.trim(), 出生时间: this.birthDate, 标签: this.tag };
    return Object.entries(needed).flatMap(([label, value]) => (value ? [] : label));
  }

  get canSave(): boolean {
    return !this.missing.length && !this.nameError;
  }

  set<K extends 'name' | 'notes' | 'gender' | 'birthDate' | 'tag' | 'place'>(field: K, value: this[K]) {
    this[field] = value;
  }

  /** True when the person is stored; otherwise everything typed stays. */
  async save(): Promise<boolean> {
    if (!this.canSave || this.saving) return false;
    this.saving = true;
    const { edited, store } = this;
    const done = edited ? await store.update(edited.id, this.changesOf(edited)) : await store.save(this.created);
    runInAction(() => (this.saving = false));
    const verb = edited ? '更新' : '保存';
    if (done) ToastService.success(`${verb}成功`);
    else if (edited && !store.findById(edited.id)) ToastService.error('该人物已被删除，无法更新');
    else ToastService.error(store.failureText(`${verb}失败，请重试`));
    return done;
  }

  /** Only what differs from the person as opened: the rest may have been edited elsewhere meanwhile. */
  private changesOf(edited: BirthRecord) {
    const values = Object.entries(this.values) as [keyof BirthRecord, unknown][];
    return Object.fromEntries(values.filter(([key, value]) => value !== edited[key]));
  }

  private get created() {
    return new BirthRecord({ id: uniqueTimeIdText(), ...this.values });
  }

  private get values() {
    return {
      name: this.name.trim(),
      gender: this.gender,
      birthDate: this.birthDate,
      category: this.tag ?? '',
      notes: this.notes.trim(),
      BaZi: this.birthDate && birthPillarsText(this.birthDate),
      ...this.place,
    };
  }
}

const placeOf = ({ provinceCode, cityCode, districtCode, fullAddress, latitude, longitude }: BirthPlace) => ({
  provinceCode,
  cityCode,
  districtCode,
  fullAddress,
  latitude,
  longitude,
});
