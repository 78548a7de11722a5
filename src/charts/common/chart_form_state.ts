import { makeAutoObservable } from 'mobx';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import type { BirthRecord } from '../../people/birth_records';

export type Choices = Record<string, string | number | boolean | undefined>;

/** One setting of a method as its input page offers it. */
export interface FormOption<C extends Choices> {
  key: keyof C & string;
  label: string;
  /** What can be chosen; without it the row takes a year. */
  options?: readonly string[] | ((choices: C) => readonly string[]);
  shown?(choices: C): boolean;
}

/** What the input page of an event chart holds: when, for whom, about what, and how the method is to be applied. */
export class ChartFormState<C extends Choices> {
  time = LocalDateTime.now();
  owner?: BirthRecord;
  matter = '';
  choices: C;

  constructor(
    choices: C,
    readonly options: readonly FormOption<C>[] = [],
  ) {
    this.choices = choices;
    makeAutoObservable(this, { options: false }, { autoBind: true });
  }

  get shownOptions() {
    return this.options.filter(({ shown }) => !shown || shown(this.choices));
  }

  /** Every setting that has a value, for the user to check. */
  get summary(): string[] {
    return this.shownOptions
      .filter(({ key }) => this.choices[key] !== undefined && this.choices[key] !== '')
      .map(({ key, label }) => `${label}：${this.choices[key]}`);
  }

  setTime(time: LocalDateTime) {
    this.time = time;
  }

  setOwner(owner: BirthRecord) {
    this.owner = owner;
  }

  setMatter(matter: string) {
    this.matter = matter;
  }

  choose<K extends keyof C>(key: K, value: C[K]) {
    this.choices[key] = value;
  }
}
