import type { Gender } from '../../calendar_core/core/cycle';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import type { BirthRecord } from '../../people/birth_records';
import type { RecordDraft } from '../chart_page/chart_method';
import type { ChartParams, ChartRecord } from '../records/chart_record';
import { RecordParams, UNNAMED } from '../records/record_params';

/** The person for whom the chart of a birth is cast. */
export interface ChartOwner {
  name: string;
  gender: Gender;
  /** Clock time of birth, never converted to solar time. */
  birthTime: LocalDateTime;
  useTrueSolarTime: boolean;
  latitude?: number;
  longitude?: number;
  /** The place of birth as text. */
  city?: string;
}

/** Returns what the library knows of a person, for the chart of their birth. */
export const ownerOfPerson = ({
  name,
  gender,
  birthDate,
  latitude,
  longitude,
  fullAddress,
}: BirthRecord) => ({
  name,
  gender: parseGender(gender),
  birthTime: birthDate!,
  latitude,
  longitude,
  city: fullAddress,
});

/** The longitude for true solar time. Undefined if clock time is used, as it is without a place. */
export const longitudeForSolarTime = ({ useTrueSolarTime, latitude, longitude }: ChartOwner) =>
  useTrueSolarTime && latitude !== undefined ? longitude : undefined;

/** Returns a person born now, for charts that are never displayed. */
export const placeholderOwner = (): ChartOwner => ({
  name: UNNAMED,
  gender: '男',
  birthTime: LocalDateTime.now(),
  useTrueSolarTime: false,
});

export const parseGender = (text: unknown): Gender => (text === '女' ? '女' : '男');

/** Creates the record of a birth chart, with what the method adds for its cards. */
export const birthChartRecordDraft = (owner: ChartOwner, params: ChartParams): RecordDraft => ({
  owner: owner.name === UNNAMED ? undefined : owner.name,
  time: owner.birthTime,
  params: {
    name: owner.name,
    gender: owner.gender,
    birthTime: owner.birthTime.toIso(),
    useTrueSolarTime: owner.useTrueSolarTime,
    latitude: owner.latitude ?? null,
    longitude: owner.longitude ?? null,
    ...params,
  },
});

/** Restores the owner. Missing or invalid values come from the record itself, or are defaults. */
export function ownerOfRecord(record: ChartRecord): ChartOwner {
  const { paiPanParams: params, guaZhu } = record;
  const read = new RecordParams(record);
  const degrees = (key: string, max: number) => {
    const value = params[key];
    return typeof value === 'number' && Math.abs(value) <= max ? value : undefined;
  };
  return {
    name: read.text('name') ?? guaZhu ?? UNNAMED,
    gender: parseGender(params.gender),
    birthTime: read.time('birthTime'),
    useTrueSolarTime: params.useTrueSolarTime === true,
    latitude: degrees('latitude', 90),
    longitude: degrees('longitude', 180),
    city: read.text('city'),
  };
}
