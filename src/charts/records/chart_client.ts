import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import {
  type BirthRecord,
  birthRecords,
  isSameBirthAndGender,
  isSameIdentity,
  type PersonIdentity,
} from '../../people/birth_records';
import { methodOf } from '../methods';
import type { ChartParams, ChartRecord } from './chart_record';
import { genderAndYearParams, UNNAMED } from './record_params';
import { ShuShuType } from './shu_shu_type';

// Finds the client: the person in the library for whom a chart was cast. Its record identifies them
// by the person who was picked (`person`), by the birth among its parameters, or only by a name
// (`guaZhu`). People are renamed, corrected and deleted later, so the client isn't stored but
// looked up each time.

/**
 * Returns the person as described by the record. Older versions stored at most a birth, and no
 * reliable name.
 */
export const identityIn = (record: ChartRecord): PersonIdentity | undefined =>
  record.person ?? birthIn(record);

/** Lists and pages of people look up the births of thousands of charts. */
const birthCache = new WeakMap<ChartParams, PersonIdentity | undefined>();

/** Returns the displayed birth, which may be a corrected one. */
function birthIn(record: ChartRecord): PersonIdentity | undefined {
  const { paiPanParams: params } = record;
  if (!birthCache.has(params)) birthCache.set(params, parseBirth(record));
  return birthCache.get(params);
}

function parseBirth({ shuShuType, paiPanParams: params }: ChartRecord): PersonIdentity | undefined {
  const { birthTime = '', gender = '' } = methodOf(shuShuType).personParamKeys ?? {};
  const birthText = params[birthTime];
  const birthDate = typeof birthText === 'string' ? LocalDateTime.tryParse(birthText) : undefined;
  const sex = params[gender];
  return birthDate && typeof sex === 'string' ? { name: '', gender: sex, birthDate } : undefined;
}

/**
 * Returns what the client is looked up by: all data of a person who was picked, including that from
 * before corrections, but only the birth of one who was typed in.
 */
function identitiesIn(record: ChartRecord): PersonIdentity[] {
  const { person } = record;
  if (person?.name) return [person, ...(person.earlier ?? [])];
  return [person, birthIn(record)].filter((identity) => identity !== undefined);
}

/** Returns the person in the library for whom a chart was cast. */
export function clientOf(record: ChartRecord): BirthRecord | undefined {
  for (const identity of identitiesIn(record)) {
    const client = birthRecords.findByIdentity({
      ...identity,
      name: identity.name || (record.guaZhu ?? ''),
    });
    if (client) return client;
  }
  return undefined;
}

/** Returns the current name of the owner, with the birth if two people share it. */
export function ownerName(record: ChartRecord): string | undefined {
  const client = clientOf(record) ?? record.person; // the client may have been deleted
  if (client?.name) return birthRecords.labelOf(client);
  return record.guaZhu === UNNAMED ? undefined : record.guaZhu;
}

/**
 * Returns the chart with its client's current name and data, by which other devices find them. It
 * still shows the same birth.
 */
export function withCurrentClient(record: ChartRecord): ChartRecord {
  const client = clientOf(record);
  if (!client || isCorrectedOnOtherDevice(record, client)) return record;
  const { id, name, gender, birthDate } = client;
  // An earlier identity may be that of a twin by now.
  const earlier = client.former.filter(
    (identity) => birthRecords.findByIdentity(identity) === client,
  );
  const { name: key } = methodOf(record.shuShuType).personParamKeys ?? {};
  const paiPanParams = { ...record.paiPanParams, ...(key && { [key]: name }) };
  return record.copyWith({
    person: { id, name, gender, birthDate, earlier },
    guaZhu: name,
    paiPanParams,
  });
}

/** Whether the chart comes from a device with newer data of the client. */
const isCorrectedOnOtherDevice = ({ person }: ChartRecord, client: BirthRecord) =>
  person?.id !== client.id && !!person?.earlier?.some((before) => isSameIdentity(before, client));

/** Whether another device has corrected the birth that the library of this one still has. */
const isBirthCorrectedOnOtherDevice = ({ person }: ChartRecord, client: BirthRecord) =>
  !!person?.earlier?.some((before) => isSameBirthAndGender(before, client)) &&
  person.id !== client.id &&
  !isSameBirthAndGender(person, client);

/** Whether a copy of a saved chart has newer data of its client, who isn't in this library. */
export const hasNewerClient = (copy: ChartRecord, saved: ChartRecord) =>
  (copy.person?.earlier?.length ?? 0) > (saved.person?.earlier?.length ?? 0) && !clientOf(saved);

/** Whether a chart was cast for a birth, not for a question. */
export const isBirthChart = ({ shuShuType }: ChartRecord) =>
  methodOf(shuShuType).isForBirth === true;

/** Whether the chart depends on the place of birth. */
export const needsPlace = ({ shuShuType, paiPanParams }: ChartRecord) =>
  paiPanParams.useTrueSolarTime === true || shuShuType === ShuShuType.qiZhengSiYu;

/** Returns the client if the library has corrected the data from which the chart was cast. */
export function findCorrectedClient(record: ChartRecord): BirthRecord | undefined {
  const client = clientOf(record);
  if (!client?.birthDate || isBirthCorrectedOnOtherDevice(record, client)) return undefined;
  const isOutdated = isBirthChart(record)
    ? hasOutdatedBirth(record, client)
    : hasOutdatedYear(record, client);
  return isOutdated ? client : undefined;
}

/**
 * Whether the time, the gender, or a relevant place was corrected. Turning the chart to another
 * hour doesn't count.
 */
function hasOutdatedBirth(record: ChartRecord, client: BirthRecord): boolean {
  const { latitude, longitude } = record.paiPanParams;
  const isPlaceChanged = latitude !== client.latitude || longitude !== client.longitude;
  if (needsPlace(record) && client.latitude !== undefined && isPlaceChanged) return true;
  const shown = birthIn(record);
  if (!shown || isSameBirthAndGender(shown, client)) return false;
  const wasCorrected = record.person && !isSameBirthAndGender(record.person, client);
  return wasCorrected || client.former.some((before) => isSameBirthAndGender(before, shown));
}

const hasOutdatedYear = (record: ChartRecord, client: BirthRecord) =>
  !matchesYearOf(record, client) &&
  [record.person, ...client.former].some((before) => matchesYearOf(record, before));

/**
 * Returns the personal data in the chart of a question, for methods that ask for a year of birth.
 */
function yearParams({ shuShuType }: ChartRecord, person: PersonIdentity): ChartParams | undefined {
  const keys = methodOf(shuShuType).personParamKeys;
  return keys?.year && person.birthDate ? genderAndYearParams(person, keys) : undefined;
}

function matchesYearOf(record: ChartRecord, person?: PersonIdentity): boolean {
  const params = person && yearParams(record, person);
  return (
    !!params && Object.entries(params).every(([key, value]) => record.paiPanParams[key] === value)
  );
}

/** Returns the chart of a question with its client's current gender and year of birth. */
export const withBirthYearOf = (client: BirthRecord, record: ChartRecord) =>
  record.copyWith({ paiPanParams: { ...record.paiPanParams, ...yearParams(record, client) } });

/**
 * Returns a person's saved charts, last saved first, including those from before corrections of
 * their data.
 */
export const chartsOf = (person: BirthRecord, all: readonly ChartRecord[]) =>
  all
    .filter((chart) => isChartOf(person, chart))
    .sort((a, b) => b.savedTime.compareTo(a.savedTime));

/**
 * Returns the charts of this person only: a twin may share those without a name, and own those with
 * another name.
 */
export const chartsExclusiveTo = (person: BirthRecord, all: readonly ChartRecord[]) => {
  const others = birthRecords.loadAll().filter(({ id }) => id !== person.id);
  return chartsOf(person, all).filter(
    (chart) =>
      !isNamedAfterOther(chart, person) && !others.some((other) => isChartOf(other, chart)),
  );
};

function isNamedAfterOther(chart: ChartRecord, person: BirthRecord): boolean {
  const names = [UNNAMED, ...[person, ...person.former].map(({ name }) => name)];
  return !names.includes(chart.guaZhu?.trim() || UNNAMED) && clientOf(chart)?.id !== person.id;
}

function isChartOf(person: BirthRecord, chart: ChartRecord): boolean {
  const client = clientOf(chart);
  if (client && client.id === chart.person?.id) return client.id === person.id;
  const isOfOther = client && !isSameIdentity(client, person);
  return (
    !isOfOther && [person, ...person.former].some((identity) => matchesPerson(identity, chart))
  );
}

/** Whether a chart matches a person: by birth, or by name if either has no birth. */
function matchesPerson(person: PersonIdentity, chart: ChartRecord): boolean {
  const identities = identitiesIn(chart);
  if (!person.birthDate || !identities.length) {
    return person.name !== '' && chart.guaZhu?.trim() === person.name;
  }
  return identities.some(
    (identity) =>
      isSameBirthAndGender(person, identity) && ['', person.name].includes(identity.name),
  );
}
