import { log } from '../app/log';
import { AsyncResource } from '../app/net/async_resource';
import { withRetry } from '../app/net/retry';
import { observe } from '../app/observe';
import tableUrl from './data/regions.json?url';

/** Provinces, cities by province, and districts by city, in the order of their codes. */
export interface RegionTable {
  p: Record<string, string>;
  c: Record<string, Record<string, string>>;
  d: Record<string, Record<string, { name: string; lat: number; lon: number }>>;
}

export interface RegionCodes {
  provinceCode?: string;
  cityCode?: string;
  districtCode?: string;
}

export interface RegionSelection {
  provinceCode: string;
  cityCode: string;
  districtCode: string;
  latitude: number;
  longitude: number;
  /** Province, city and district, separated by spaces. */
  fullAddress: string;
}

/**
 * Suffix of the names of groups of districts that belong to no city. Addresses omit these names.
 */
const NO_CITY = '直辖县级行政区划';

/** Lazy-loaded when the picker is first opened. */
const regionTable = new AsyncResource<RegionTable>(async () => {
  try {
    const response = await withRetry(() => fetch(tableUrl));
    if (!response.ok) throw new Error(`status ${response.status}`);
    return await response.json();
  } catch (error) {
    log.warn('Error loading location data:', error);
    throw new Error('地区数据加载失败，请稍后再试');
  }
});

type Step = 'province' | 'city' | 'district';

/**
 * Steps through the lists of provinces, cities and districts. Going back preserves the selection,
 * which is marked.
 */
export class RegionPickerState {
  step: Step = 'province';
  provinceCode: string;
  cityCode: string;
  readonly districtCode: string;

  constructor(
    current: RegionCodes,
    readonly regions = regionTable,
  ) {
    this.provinceCode = current.provinceCode ?? '';
    this.cityCode = current.cityCode ?? '';
    this.districtCode = current.districtCode ?? '';
    observe(this);
  }

  start() {
    return this.regions.start();
  }

  private get table() {
    return this.regions.value;
  }

  get title(): string {
    if (this.step === 'province') return '选择省份';
    if (this.step === 'city') return `选择城市 (${this.provinceName})`;
    return `选择区县 (${this.cityName})`;
  }

  get currentCode(): string {
    return { province: this.provinceCode, city: this.cityCode, district: this.districtCode }[
      this.step
    ];
  }

  /** Codes and names in the current list. */
  get rows(): [code: string, name: string][] {
    const { table, step } = this;
    if (!table) return [];
    if (step === 'province') return Object.entries(table.p);
    if (step === 'city') return Object.entries(table.c[this.provinceCode]);
    return Object.entries(table.d[this.cityCode]).map(([code, { name }]) => [code, name]);
  }

  /** Selects a row. Returns the place if it was a district. */
  select(code: string): RegionSelection | undefined {
    if (this.step === 'district') return this.selectionOf(code);
    if (this.step === 'province') this.provinceCode = code;
    else this.cityCode = code;
    this.step = this.step === 'province' ? 'city' : 'district';
    return undefined;
  }

  back() {
    this.step = this.step === 'district' ? 'city' : 'province';
  }

  private get provinceName() {
    return this.table?.p[this.provinceCode] ?? '';
  }

  private get cityName() {
    return this.table?.c[this.provinceCode]?.[this.cityCode] ?? '';
  }

  private selectionOf(districtCode: string): RegionSelection {
    const { name, lat, lon } = this.table!.d[this.cityCode][districtCode];
    return {
      provinceCode: this.provinceCode,
      cityCode: this.cityCode,
      districtCode,
      latitude: lat,
      longitude: lon,
      fullAddress: [this.provinceName, this.cityName, name]
        .filter((part) => !part.endsWith(NO_CITY))
        .join(' '),
    };
  }
}
