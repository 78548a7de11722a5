import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { CycleItem } from '../calendar_core/core/cycle';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { castBazhai, ORIENTATIONS } from './bazhai/engine/cast';
import { computeBaziChart, natalPillarDetails } from './bazi/engine/chart';
import * as luck from './bazi/engine/luck_rows';
import { castDaliuren } from './daliuren/engine/cast';
import * as daliuren from './daliuren/engine/request';
import { castLiuyao } from './liuyao/engine/cast';
import { castMeihua } from './meihua/engine/cast';
import { castQimen } from './qimen/engine/cast';
import * as qimen from './qimen/engine/options';
import { computeQizhengChart } from './qizheng/engine/compute';
import {
  DEFAULT_QIZHENG_SETTINGS,
  type QizhengSettings,
  SETTINGS,
} from './qizheng/engine/settings';
import { castDaojiaXiaoliuren, castJiangshiXiaoliuren } from './xiaoliuren/engine/cast';
import { computeDragonVerse } from './xuankong/engine/dragon_verse';
import * as xuankong from './xuankong/engine/options';
import { buildXuankongPlate } from './xuankong/engine/plate';
import { castZiwei } from './ziwei/cast';
import { horoscopeAt } from './ziwei/engine/horoscope';

/**
 * Charts are cast again whenever they are opened, so a change of an engine changes the charts that
 * users have saved, beside the notes they wrote about them. The snapshot has a checksum of each
 * part of random charts with all options of a method. After an intended change, make sure that only
 * the intended parts differ, and update it:
 *   npm run unit -- src/charts/recast_charts.test.ts -u
 */
const CHARTS_OF_EACH_METHOD = 300;
/** 七政四余 takes longer than all others. */
const SKY_CHARTS = 60;

let seed: number;
function randomBelow(end: number) {
  seed = (seed * 48271) % 2147483647;
  return seed % end;
}
const pick = <T>(list: readonly T[]): T => list[randomBelow(list.length)];
const isOn = () => randomBelow(2) === 1;
const line = () => randomBelow(2) as 0 | 1;
const randomLines = () => [line(), line(), line(), line(), line(), line()] as const;

const randomTime = (firstYear = 1900, years = 150) =>
  LocalDateTime.of(
    firstYear + randomBelow(years),
    1 + randomBelow(12),
    1 + randomBelow(28),
    randomBelow(24),
    randomBelow(60),
  );

const randomBirth = () => ({
  name: '李明',
  gender: pick(['男', '女'] as const),
  birthTime: randomTime(),
  useTrueSolarTime: isOn(),
  latitude: 20 + randomBelow(30),
  longitude: 75 + randomBelow(60),
});

/** Names of a cycle are written as such, and angles with four decimals. */
const checksum = (value: unknown) => {
  const text = JSON.stringify(value, (_, part) =>
    part instanceof CycleItem
      ? part.name
      : typeof part === 'number'
        ? Number(part.toFixed(4))
        : part,
  );
  return createHash('sha1').update(String(text)).digest('hex').slice(0, 4);
};

const CASTS: Record<string, (time: LocalDateTime) => object> = {
  奇门遁甲(divineTime) {
    const choices = {
      school: pick(qimen.SCHOOLS),
      panMethod: pick(qimen.PAN_METHODS),
      panType: pick(qimen.PAN_TYPES),
      jiGongMethod: pick(qimen.JI_GONG_METHODS),
      feiGongMethod: pick(qimen.FEI_GONG_METHODS),
      anGanMethod: pick(qimen.AN_GAN_METHODS),
      selectedJuShu: pick(qimen.JU_CHOICES),
    };
    const definitionMethod = pick(
      qimen.definitionMethodChoices({ ...qimen.initialQimenOptions, ...choices }),
    );
    const options = { ...choices, definitionMethod };
    return castQimen({ ...qimen.initialQimenOptions, ...options, divineTime });
  },
  大六壬(divineTime) {
    const options = {
      changeMethod: pick(daliuren.MONTH_GENERAL_METHODS),
      nobleMethod: pick(daliuren.NOBLE_METHODS),
      nobleType: pick(daliuren.NOBLE_TYPES),
      harmMethod: pick(daliuren.HARM_METHODS),
      activeTime: pick(['', '', '7']),
      selectedYear: 1950 + randomBelow(60),
      selectedGender: pick(['男', '女']),
    };
    const person = { characterName: '', characterBirthTime: null, question: '' };
    return castDaliuren({ ...person, ...options, divineTime });
  },
  六爻(dateTime) {
    const lines = randomLines();
    const dongYao = [1, 2, 3, 4, 5, 6].filter(() => randomBelow(3) === 0);
    const options = pick([{ method: '时间' }, { method: '指定', lines, dongYao }] as const);
    return castLiuyao({ ...options, dateTime });
  },
  梅花易数(qiGuaTime) {
    const options = pick([
      { method: '时间' },
      { method: '指定', lines: randomLines(), movingLine: 1 + randomBelow(6) },
      { method: '数字', numberText: String(randomBelow(100_000)), hourCounts: isOn() },
    ] as const);
    return castMeihua({ ...options, qiGuaTime });
  },
  道家小六壬(qiGuaTime) {
    const options = pick([
      { method: 'time', timeType: '月日时' } as const,
      { method: 'time', timeType: '时刻分' } as const,
      {
        method: 'number',
        originalNumbers: [randomBelow(100), randomBelow(100), randomBelow(100)],
      } as const,
    ]);
    return castDaojiaXiaoliuren({ ...options, qiGuaTime });
  },
  江氏小六壬(qiGuaTime) {
    const options = pick([
      { method: 'time', timeType: '日时' } as const,
      { method: 'time', timeType: '时刻' } as const,
      { method: 'number', originalNumbers: [randomBelow(100)] } as const,
    ]);
    return castJiangshiXiaoliuren({ ...options, qiGuaTime });
  },
  玄空飞星() {
    const options = {
      period: pick(xuankong.xuankongPeriodTexts),
      shanXiang: pick(xuankong.xuankongMountainFacingTexts),
      type: pick(xuankong.xuankongChartTypes),
    };
    return {
      plate: buildXuankongPlate(options),
      ring: computeDragonVerse(pick(xuankong.xuankongWaterExitTexts)),
    };
  },
  八宅() {
    return castBazhai({
      orientation: pick(ORIENTATIONS),
      gender: pick(['男', '女']),
      year: 1900 + randomBelow(150),
    });
  },
  四柱八字(birth) {
    const { gender, useTrueSolarTime, longitude } = randomBirth();
    const options = {
      gender,
      longitude: useTrueSolarTime ? longitude : undefined,
      rule: pick(['same day', 'next day'] as const),
    };
    const chart = computeBaziChart({ ...options, birth });
    const decades = luck.decadeRows(chart);
    const years = [...luck.childhoodYears(chart), ...luck.decadeYears(chart, decades[3])];
    const months = luck.monthRows(chart, years[0].year);
    return {
      chart,
      pillars: natalPillarDetails(chart),
      decades,
      years,
      months,
      days: luck.dayRows(chart, months[5]),
      texts: [luck.luckStartText(chart), luck.luckChangeText(chart)],
    };
  },
  紫微斗数(birthTime) {
    const owner = { ...randomBirth(), birthTime };
    const yearDivide = pick(['normal', 'exact'] as const);
    const config = {
      yearDivide,
      horoscopeDivide: yearDivide,
      ageDivide: pick(['normal', 'birthday'] as const),
      algorithm: pick(['normal', 'zhongZhou'] as const),
      dayDivide: pick(['forward', 'current'] as const),
      leapMonthMode: pick(['split', 'current', 'next'] as const),
    };
    const cast = castZiwei(owner, config, { variant: randomBelow(3) });
    return {
      ...cast,
      ...cast.chart,
      periods: horoscopeAt(cast.chart, birthTime.plusDays(1 + randomBelow(30_000))),
    };
  },
  七政四余(birthMoment) {
    const { birthTime, ...owner } = randomBirth();
    const choices = Object.entries(SETTINGS).filter(
      ([, setting]) => setting.names && typeof setting.initial === 'string',
    );
    const changes = Object.fromEntries(
      [1, 2, 3, 4, 5].map(() => pick(choices)).map(([field, { names }]) => [field, pick(names!)]),
    );
    const settings: QizhengSettings = { ...DEFAULT_QIZHENG_SETTINGS, ...changes };
    const request = {
      ...owner,
      birthMoment,
      secondMoment: birthMoment.plusDays(randomBelow(30_000)),
      settings,
    };
    return computeQizhengChart(request);
  },
};

test.each(Object.entries(CASTS))('recasts saved charts of %s as before', (method, cast) => {
  seed = 1;
  const length = method === '七政四余' ? SKY_CHARTS : CHARTS_OF_EACH_METHOD;
  const charts = Array.from({ length }, () => new Map(Object.entries(cast(randomTime()))));
  const parts = new Set(charts.flatMap((chart) => [...chart.keys()]));
  expect(
    [...parts].map((part) => `${part} ${checksum(charts.map((chart) => chart.get(part)))}`),
  ).toMatchSnapshot();
});
