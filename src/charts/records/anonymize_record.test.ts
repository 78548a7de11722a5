import { expect, test } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { trueSolarTime } from '../../calendar_core/core/true_solar_time';
import { BirthRecord, birthRecords } from '../../people/birth_records';
import { DisplaySettings } from '../chart_page/display_settings';
import { methodOf } from '../methods';
import { anonymizeRecord, listPersonalData } from './anonymize_record';
import { withCurrentClient } from './chart_client';
import { ChartRecord } from './chart_record';
import { ShuShuType } from './shu_shu_type';

const time = LocalDateTime.parse('2024-05-01 13:45');
const name = '王芳';
const matter = '王芳问财';
const birth = { name, gender: '女', birthTime: time, useTrueSolarTime: false, city: '成都市' };
const place = { latitude: 30.6, longitude: 104 };
const lesson = {
  nobleType: '白天',
  harmMethod: '涉害深度法',
  changeMethod: '中气',
  activeTime: '',
};

test.each([
  [
    ShuShuType.liuYao,
    { dateTime: time, guestInfo: name, questionData: matter, method: '时间' },
    '',
  ],
  [
    ShuShuType.meiHuaYiShu,
    { qiGuaTime: time, guaZhu: name, qiGuaShiXiang: matter, method: '时间' },
    '',
  ],
  [
    ShuShuType.daLiuRen,
    {
      ...lesson,
      nobleMethod: '甲戊庚牛羊（壬癸蛇兔）',
      selectedYear: 0,
      selectedGender: '男',
      divineTime: time,
      characterName: name,
      question: matter,
      characterBirthTime: null,
    },
    '',
  ],
  [
    ShuShuType.baZhai,
    { time, owner: name, matter, orientation: '坐北朝南', gender: '女', year: 1990 },
    '性别 出生年份',
  ],
  [
    ShuShuType.baZhai,
    { time, owner: name, matter, orientation: '坐北朝南', gender: '男', year: 2024 },
    '',
  ],
  [ShuShuType.siZhuBaZi, { ...birth, ...place }, '性别'],
  [ShuShuType.siZhuBaZi, { ...birth, ...place, useTrueSolarTime: true }, '性别 出生地的经纬度'],
  [ShuShuType.qiZhengSiYu, { ...birth, ...place }, '性别 出生地的经纬度'],
])(
  'removes name and place from %o without changing the chart',
  async (shuShuType, input, disclosed) => {
    const method = await methodOf(shuShuType).code.get();
    const settings = new DisplaySettings(method.settings ?? [], false);
    const draft = method.toRecord(input, method.createState(input, settings));
    const { owner, matter: asked, time: qiGuaTime, params: paiPanParams } = draft;
    const fields = { guaZhu: owner ?? undefined, qiGuaShiXiang: asked ?? undefined };
    const record = new ChartRecord({ shuShuType, qiGuaTime, paiPanParams, ...fields });
    const anonymous = anonymizeRecord(record);
    expect(JSON.stringify(anonymous.toJson())).not.toMatch(/王芳|成都/);
    const when = asked
      ? ['事项“某某问财”', '时间 2024-05-01 13:45']
      : ['出生时间 2024-05-01 13:45'];
    expect(listPersonalData(anonymous)).toEqual([...when, ...disclosed.split(' ').filter(Boolean)]);
    const chartOf = (one: ChartRecord) =>
      JSON.parse(
        JSON.stringify(method.fromRecord(one), (key, value) =>
          ABOUT_PERSON.includes(key) ? undefined : value,
        ),
      );
    expect(chartOf(anonymous)).toEqual(chartOf(record));
  },
);

test('removes former names of the client from the matter', async () => {
  const client = new BirthRecord({
    id: '1',
    name,
    gender: '女',
    category: '客户',
    birthDate: time,
  });
  await birthRecords.save(client);
  await birthRecords.update('1', { name: '王芳菲' });
  const fields = {
    shuShuType: ShuShuType.liuYao,
    qiGuaTime: time,
    person: client,
    guaZhu: name,
    paiPanParams: {},
  };
  const asked = (qiGuaShiXiang: string) => new ChartRecord({ ...fields, qiGuaShiXiang });
  expect(anonymizeRecord(asked('王芳菲问财')).qiGuaShiXiang).toBe('某某问财');
  expect(anonymizeRecord(withCurrentClient(asked('王芳问财'))).qiGuaShiXiang).toBe('某某问财');
});

test('lists the same personal data before and after anonymizing a chart without a name and a place', () => {
  const params = {
    name: '未设置',
    gender: '男',
    birthTime: time.toIso(),
    latitude: null,
    longitude: null,
  };
  for (const guaZhu of [undefined, '未设置']) {
    const record = new ChartRecord({
      shuShuType: ShuShuType.siZhuBaZi,
      qiGuaTime: time,
      guaZhu,
      paiPanParams: params,
    });
    expect(listPersonalData(record)).toEqual(listPersonalData(anonymizeRecord(record)));
  }
});

test('says that an anonymized chart in true solar time reveals the longitude', () => {
  const params = { ...birth, ...place };
  const qiGuaTime = trueSolarTime(time, place.longitude);
  const record = new ChartRecord({
    shuShuType: ShuShuType.siZhuBaZi,
    qiGuaTime,
    guaZhu: name,
    paiPanParams: params,
  });
  const { qiGuaTime: published } = ChartRecord.fromJson(anonymizeRecord(record).toJson());
  const longitudes = Array.from({ length: 600 }, (_, i) => 75 + i / 10);
  const isEqual = (longitude: number) =>
    trueSolarTime(published.clockTime, longitude).toIso() === published.toIso();
  expect(longitudes.filter(isEqual)).toEqual([place.longitude]);
  expect(listPersonalData(anonymizeRecord(record))).toContain('当地的经度');
});

// biome-ignore format: rows of a table
const ABOUT_PERSON = [
  'name', 'owner', 'guestInfo', 'guaZhu', 'characterName',
  'matter', 'questionData', 'qiGuaShiXiang', 'question',
  'city', 'latitude', 'longitude',
];
