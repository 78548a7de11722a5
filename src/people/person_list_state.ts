import { observe } from '../app/observe';
import {
  ALL_PEOPLE_GROUP,
  type BirthRecord,
  type BirthRecordStore,
  birthRecords,
} from './birth_records';

/** The stored people, filtered by group and search. */
export class PersonListState {
  search = '';
  private selectedGroup = ALL_PEOPLE_GROUP;

  constructor(private readonly store: BirthRecordStore = birthRecords) {
    observe(this);
  }

  get people(): BirthRecord[] {
    return this.store.loadAll();
  }

  get groups(): string[] {
    return [ALL_PEOPLE_GROUP, ...this.store.groups];
  }

  get group(): string {
    return this.groups.includes(this.selectedGroup) ? this.selectedGroup : ALL_PEOPLE_GROUP;
  }

  /** The selected group, which a new person is added to. */
  get groupForNewPerson(): string | undefined {
    return this.group === ALL_PEOPLE_GROUP ? undefined : this.group;
  }

  get filteredPeople(): BirthRecord[] {
    const query = this.search.toLowerCase();
    const inGroup = this.people.filter(
      ({ category }) => this.group === ALL_PEOPLE_GROUP || category === this.group,
    );
    return query ? inGroup.filter((person) => personMatchesQuery(person, query)) : inGroup;
  }

  /** Identifies the current filter. */
  get query(): string {
    return `${this.group} ${this.search}`;
  }

  /** Number of people in each group. */
  get counts(): Map<string, number> {
    const counts = new Map([[ALL_PEOPLE_GROUP, this.people.length]]);
    for (const { category } of this.people) counts.set(category, (counts.get(category) ?? 0) + 1);
    return counts;
  }

  setSearch(text: string) {
    this.search = text;
  }

  setGroup(name: string) {
    this.selectedGroup = name;
  }

  /** Moves the selection by this many groups. */
  stepGroup(by: number) {
    this.selectedGroup = this.groups[this.groups.indexOf(this.group) + by] ?? this.group;
  }
}

/** Whether name, notes or group contain the query, which must be in lower case. */
const personMatchesQuery = ({ name, notes, category }: BirthRecord, query: string) =>
  [name, notes, category].some((text) => text.toLowerCase().includes(query));
