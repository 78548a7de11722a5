import { isObject } from '../../app/json';
import { methodOf } from '../methods';
import { clientOf, needsPlace } from './chart_client';
import type { ChartRecord } from './chart_record';
import { isYearOfBirth, UNNAMED } from './record_params';

/** Lists what a published chart reveals about a person. */
export function listPersonalData(record: ChartRecord): string[] {
  const { guaZhu, qiGuaShiXiang, qiGuaTime, shuShuType, paiPanParams: params } = record;
  const keys = methodOf(shuShuType).personParamKeys ?? {};
  const read = (key?: string) => (key === undefined ? undefined : (params[key] ?? undefined));
  const gender = read(keys.gender);
  const birthTime = read(keys.birthTime);
  const city = read(keys.city);
  const isBirth = birthTime === qiGuaTime.toIso();
  const isYearKnown = isYearOfBirth(Number(read(keys.year)), qiGuaTime);
  // 男 is the default in forms.
  const isGenderEntered = !keys.year || isYearKnown || gender === '女';
  return [
    !!guaZhu && guaZhu !== UNNAMED && `姓名“${guaZhu}”`,
    !!qiGuaShiXiang && `事项“${qiGuaShiXiang}”`,
    `${isBirth ? '出生时间' : '时间'} ${qiGuaTime.minuteText}`,
    gender !== undefined && isGenderEntered && '性别',
    birthTime !== undefined && !isBirth && '出生时间',
    isYearKnown && '出生年份',
    city !== undefined && '出生地点',
    params.longitude != null && city === undefined && '出生地的经纬度',
    // Follows from the difference to the clock time, without which the chart can't be cast.
    params.longitude == null && city === undefined && qiGuaTime.isSolarTime && '当地的经度',
  ].filter((text) => text !== false);
}

const ANONYMOUS_NAME = '某某';

/**
 * Removes the person's name and place. Keeps coordinates if the chart can't be cast without them.
 */
export function anonymizeRecord(record: ChartRecord): ChartRecord {
  const { guaZhu, qiGuaShiXiang: matter, shuShuType, paiPanParams } = record;
  const { name, city } = methodOf(shuShuType).personParamKeys ?? {};
  const hidden = [name, city, ...(needsPlace(record) ? [] : ['latitude', 'longitude'])];
  const client = clientOf(record);
  const names = [guaZhu, client?.name, ...(client?.former ?? []).map((identity) => identity.name)]
    .filter((known): known is string => !!known)
    .sort((a, b) => b.length - a.length); // a longer name may contain a shorter one
  const replaceNames = (text: string) =>
    names.reduce((rest, known) => rest.replaceAll(known, ANONYMOUS_NAME), text);
  // The parameters also contain the matter, and in old records whole charts, some of them as text.
  const clean = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(clean);
    if (typeof value === 'string') {
      return value === matter || value.startsWith('{') ? replaceNames(value) : value;
    }
    if (!isObject(value)) return value;
    const entries = Object.entries(value).filter(([key]) => !hidden.includes(key));
    return Object.fromEntries(entries.map(([key, part]) => [key, clean(part)]));
  };
  return record.copyWith({
    guaZhu: undefined,
    qiGuaShiXiang: matter && replaceNames(matter),
    paiPanParams: clean(paiPanParams) as typeof paiPanParams,
  });
}
