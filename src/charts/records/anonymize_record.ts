import { isObject } from '../../app/json';
import { methodOf } from '../methods';
import { clientOf, needsPlace } from './chart_client';
import type { ChartRecord } from './chart_record';
import { isYearOfBirth, UNNAMED } from './record_params';

/** Lists what a published chart reveals about a person. */
export function listPersonalData({
  guaZhu,
  qiGuaShiXiang,
  qiGuaTime,
  shuShuType,
  paiPanParams,
}: ChartRecord): string[] {
  const { gender = '', birthTime = '', year = '', city = '' } = methodOf(shuShuType).personParamKeys ?? {};
  const has = (key: string) => paiPanParams[key] != null;
  const isYearKnown = isYearOfBirth(Number(paiPanParams[year]), qiGuaTime);
  const isBirth = paiPanParams[birthTime] === qiGuaTime.toIso();
  const disclosed = {
    [`姓名“${guaZhu}”`]: guaZhu && guaZhu !== UNNAMED,
    [`事项“${qiGuaShiXiang}”`]: qiGuaShiXiang,
    [`${isBirth ? '出生时间' : '时间'} ${qiGuaTime.minuteText}`]: true,
    性别: has(gender) && (isYearKnown || !year || paiPanParams[gender] === '女'), // 男 is the default in forms
    出生时间: has(birthTime) && !isBirth,
    出生年份: isYearKnown,
    出生地点: has(city),
    出生地的经纬度: has('longitude') && !has(city),
  };
  return Object.entries(disclosed).flatMap(([text, isDisclosed]) => (isDisclosed ? text : []));
}

const ANONYMOUS_NAME = '某某';

/** Removes the person's name and place. Keeps coordinates if the chart can't be cast without them. */
export function anonymizeRecord(record: ChartRecord): ChartRecord {
  const { guaZhu, qiGuaShiXiang: matter, shuShuType, paiPanParams } = record;
  const { name, city } = methodOf(shuShuType).personParamKeys ?? {};
  const hidden = [name, city, ...(needsPlace(record) ? [] : ['latitude', 'longitude'])];
  const client = clientOf(record);
  const names = [guaZhu, client?.name, ...(client?.former ?? []).map((before) => before.name)].flatMap(
    (one) => one || [],
  );
  names.sort((a, b) => b.length - a.length); // one may contain another
  const replaceNames = (text: string) => names.reduce((rest, one) => rest.replaceAll(one, ANONYMOUS_NAME), text);
  /** The parameters also contain the matter, and in old records whole charts, some of them as text. */
  const clean = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(clean);
    if (typeof value === 'string') return value === matter || value.startsWith('{') ? replaceNames(value) : value;
    if (!isObject(value)) return value;
    const entries = Object.entries(value).filter(([key]) => !hidden.includes(key));
    return Object.fromEntries(entries.map(([key, one]) => [key, clean(one)]));
  };
  return record.copyWith({
    guaZhu: undefined,
    qiGuaShiXiang: matter && replaceNames(matter),
    paiPanParams: clean(paiPanParams) as typeof paiPanParams,
  });
}
