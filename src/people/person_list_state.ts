import { observe } from '../app/observe';
import { ALL_PEOPLE, type BirthRecord, type BirthRecordStore, birthRecords } from './birth_records';

/** The stored people, narrowed by group and search. */
export class PersonListState {
  search = '';
  private chosenGroup = ALL_PEOPLE;

  constructor(private readonly store: BirthRecordStore = birthRecords) {
    observe(this);
  }

  get people(): BirthRecord[] {
    return this.store.loadAll();
  }

  get groups(): string[] {
    return [ALL_PEOPLE, ...this.store.groups];
  }

  get group(): string {
    return this.groups.includes(this.chosenGroup) ? this.chosenGroup : ALL_PEOPLE;
  }

  /** The group for somebody who is added while it is shown. */
  get groupForNewPerson(): string | undefined {
    return this.group === ALL_PEOPLE ? undefined : this.group;
  }

  get filteredPeople(): BirthRecord[] {
    const query = this.search.toLowerCase();
    const inGroup = this.people.filter(({ category }) => this.group === ALL_PEOPLE || category === this.group);
    return query ? inGroup.filter((person) => personMatchesQuery(person, query)) : inGroup;
  }

  /** Tells one search from another. */
  get query(): string {
    return `${this.group} ${this.search}`;
  }

  /** How many people each group has. */
  get counts(): Map<string, number> {
    const counts = new Map([[ALL_PEOPLE, this.people.length]]);
    for (const { category } of this.people) counts.set(category, (counts.get(category) ?? 0) + 1);
    return counts;
  }

  setSearch(text: string) {
    this.search = text;
  }

  setGroup(name: string) {
    this.chosenGroup = name;
  }

  /** Shows the group so many places further on. */
  stepGroup(by: number) {
    this.chosenGroup = this.groups[this.groups.indexOf(this.group) + by] ?? this.group;
  }
}

/** Whether name, notes or group hold the query, which is in lower case. */
const personMatchesQuery = ({ name, notes, category }: BirthRecord, query: string) =>
  [name, notes, category].some((text) => text.toLowerCase().includes(query));
