import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { mod } from '../../../calendar_core/core/numbers';
import { toChartMap } from './chart_map';
import { computeQizhengChart } from './compute';
import type { QizhengChartRequest } from './request';
import { DEFAULT_QIZHENG_SETTINGS, type QizhengSettings, SETTINGS } from './settings';
import { BODIES, branchIndex, MANSIONS, PALACES } from './tables';

type Changes = Partial<Omit<QizhengChartRequest, 'settings'>>;

function requestOf(
  birth: string,
  settings: Partial<QizhengSettings> = {},
  changes: Changes = {},
): QizhengChartRequest {
  const moment = LocalDateTime.parse(birth);
  return {
    gender: '男',
    birthMoment: moment,
    secondMoment: moment,
    useTrueSolarTime: false,
    latitude: 39.9,
    longitude: 116.4,
    ...changes,
    settings: { ...DEFAULT_QIZHENG_SETTINGS, ...settings },
  };
}

const mapOf = (birth: string, settings?: Partial<QizhengSettings>, changes?: Changes) =>
  toChartMap(computeQizhengChart(requestOf(birth, settings, changes)));
const placeOf = (map: ReturnType<typeof mapOf>, body: string) => map.gong[BODIES.indexOf(body)];

const BY_THE_STARS = { chartSystem: '回归今宿' } as const;
const BY_OWN_TABLES: Partial<QizhengSettings> = {
  chartSystem: '自定义盘',
  customMansionSource: '自定义',
  customPalaceSource: '自定义',
  customPositioning: '自定义',
};

test('places the conjunction of Jupiter and Saturn in December 2020 in the first degree of 子', () => {
  const map = mapOf('2020-12-22 02:20', BY_THE_STARS);
  const jupiter = placeOf(map, '木');
  const saturn = placeOf(map, '土');
  expect([jupiter[2], saturn[2]]).toEqual(['子', '子']);
  expect(Number(jupiter[3])).toBeCloseTo(0.49, 2);
  expect(Number(saturn[3])).toBeCloseTo(0.49, 2);
});

/** At the March equinox. Systems that keep to the stars move by a degree in 72 years. */
test.each([
  ['2000-03-20 15:36', '果老星宗 黄道星距', '亥22.4 壁3.0'],
  ['2000-03-20 15:36', '果老星宗 赤道星距', '亥22.9 壁3.0'],
  ['2000-03-20 15:36', '星学大成 黄道星距', '亥16.2 室14.8'],
  ['2000-03-20 15:36', '回归今宿 黄道星距', '戌0.0 室6.5'],
  ['2000-03-20 15:36', '回归古宿 黄道星距', '戌0.0 奎1.7'],
  ['2000-03-20 15:36', '回归古宿 赤道星距', '戌0.0 奎1.6'],
  ['2000-03-20 15:36', '古宿岁差 黄道星距', '戌0.0 室12.6'],
  ['2000-03-20 15:36', '郑案恒星 黄道星距', '亥16.2 室12.6'],
  ['1928-03-21 04:45', '郑案恒星 黄道星距', '亥17.2 室13.6'],
  ['1928-03-21 04:45', '古宿岁差 黄道星距', '戌0.0 室13.6'],
])('places the sun of %s by %s in %s', (equinox, names, places) => {
  const [chartSystem, coordinateSystem] = names.split(' ');
  const map = mapOf(equinox, { chartSystem, coordinateSystem } as Partial<QizhengSettings>);
  const [mansion, inMansion, palace, inPalace] = placeOf(map, '日');
  expect(`${palace}${Number(inPalace).toFixed(1)} ${mansion}${Number(inMansion).toFixed(1)}`).toBe(
    places,
  );
});

test('starts a custom chart system where its table says', () => {
  const customPalaceWidths = [40, 20, ...new Array<number>(10).fill(30), 0, 9.18];
  const map = mapOf('2000-03-20 15:36', { ...BY_OWN_TABLES, customPalaceWidths });
  expect(placeOf(map, '日')).toEqual(['室', '6.50', '戌', '0.00']);
  expect(map.fengong.slice(0, 3)).toEqual(['戌室06.5000', '酉娄06.0100', '申昴00.5600']);
  expect(map.qzcs.ggong).toEqual(customPalaceWidths.slice(0, 12));
});

test.each([[[60, 0]], [[90, -30]], [[30, 31]]])(
  'ignores custom palace widths that make no ring: %j',
  (widths) => {
    const customPalaceWidths = [...widths, ...new Array<number>(10).fill(30), 0, 9.18];
    const map = mapOf('2000-03-20 15:36', { ...BY_OWN_TABLES, customPalaceWidths });
    expect(map.qzcs.ggong).toEqual(new Array(12).fill(30));
  },
);

test.each(SETTINGS.chartSystem.names as QizhengSettings['chartSystem'][])(
  'closes the rings of %s on the ecliptic and on the equator',
  (chartSystem) => {
    for (const coordinateSystem of ['赤道星距', '黄道星距'] as const) {
      const { qzcs, gong, fengong } = mapOf('1990-05-20 08:30', { chartSystem, coordinateSystem });
      const sum = (widths: readonly number[]) => widths.reduce((total, width) => total + width, 0);
      expect(sum(qzcs.xd)).toBeCloseTo(360, 2);
      expect(sum(qzcs.ggong)).toBeCloseTo(360, 2);
      expect(gong.every(([mansion]) => MANSIONS.includes(mansion))).toBe(true);
      expect(fengong.join('')).not.toContain('NaN');
    }
  },
);

// Pillars near the boundaries of terms, days and years, and with daylight saving and true solar
// time.
test.each([
  ['2024-02-04 16:26', {}, {}, '癸卯乙丑戊戌庚申'],
  ['2024-02-04 16:28', {}, {}, '甲辰丙寅戊戌庚申'],
  ['2024-02-29 23:30', {}, {}, '甲辰丙寅甲子甲子'],
  ['2024-02-29 23:30', { splitZiHour: true }, {}, '甲辰丙寅癸亥甲子'],
  ['1990-05-20 07:30', {}, {}, '庚午辛巳乙酉己卯'],
  ['1990-05-20 07:30', { convertSummerTime: false }, {}, '庚午辛巳乙酉庚辰'],
  ['2024-05-11 00:30', {}, { useTrueSolarTime: true, longitude: 87.6 }, '甲辰己巳甲戌乙亥'],
  ['2024-02-04 18:00', {}, { useTrueSolarTime: true, longitude: 87.6 }, '甲辰丙寅戊戌庚申'],
])('computes the pillars of %s with %o %o', (birth, settings, changes, pillars) => {
  expect(mapOf(birth, settings, changes).bazi.slice(0, 8).join('')).toBe(pillars);
});

test('applies true solar time to the pillars, but not to the sky', () => {
  const clock = mapOf('2024-05-11 00:30', {}, { useTrueSolarTime: false, longitude: 87.6 });
  const solar = mapOf('2024-05-11 00:30', {}, { useTrueSolarTime: true, longitude: 87.6 });
  expect(solar.xingdu).toEqual(clock.xingdu);
  expect(solar.shangS).toEqual(clock.shangS);
  expect(solar.nongli[3]).toBe('初三');
  expect(clock.nongli[3]).toBe('初四');
});

test.each<[string, Partial<QizhengSettings>, string]>([
  // The sun is in 戌. 子 is placed on it and counted on to 卯, or the sunrise at six decides.
  ['2000-04-10 00:30', { lifePalaceMethod: '太阳起生时顺数至卯' }, '丑'],
  ['2000-04-10 06:30', { lifePalaceMethod: '太阳起生时顺数至卯' }, '戌'],
  ['2000-04-10 06:30', { lifePalaceMethod: '太阳起生时顺数至卯', fixedLifePalace: '未' }, '未'],
  [
    '2000-04-10 06:30',
    {
      lifePalaceMethod: '太阳起生时顺数至卯',
      theme: '天星择日',
      dateSelectionLifeMethod: '日落立命',
    },
    '辰',
  ],
])('finds the palace of life of %s with %o', (birth, settings, palace) => {
  const { mingdu, gong } = mapOf(birth, { ...BY_THE_STARS, ...settings });
  expect(gong[0][2]).toBe('戌');
  expect(mingdu.mgm).toBe(palace);
});

test('counts luck periods forward for a man of a yang year and backward for a woman', () => {
  // 惊蛰 of 2024 is on 5 March at 10:22, 清明 on 4 April at 15:02: nine days ahead and 21.2 days
  // past.
  const birth = '2024-03-26 15:02';
  const man = mapOf(birth, {}, { gender: '男' }).dayun;
  const woman = mapOf(birth, {}, { gender: '女' }).dayun;
  const decadesOf = ({ dayun }: typeof man) =>
    dayun.slice(0, 2).map(({ ganzhi, nian, sui }) => `${ganzhi}${nian} ${sui}岁`);
  expect(man.qiyun).toMatch(/^3年0个月0天/);
  expect(decadesOf(man)).toEqual(['戊辰2027 3岁', '己巳2037 13岁']);
  expect(woman.qiyun).toMatch(/^7年0个月23天/);
  expect(decadesOf(woman)).toEqual(['丙寅2031 7岁', '乙丑2041 17岁']);
  expect(man.liun.slice(0, 2).map((years) => years.slice(0, 2).join())).toEqual([
    '丁未,戊申',
    '丁巳,戊午',
  ]);
  expect(man.jiaoyun).toBe('逢丁、壬年惊蛰后21天');
  expect(man.liuyun).toBe('小运');
  expect(mapOf(birth, {}, { secondMoment: LocalDateTime.parse('2058-01-01') }).dayun.liuyun).toBe(
    '辛未',
  );
  expect(man.qiyun2.slice(0, 10)).toBe('2027-03-27');
});

test('runs the limits from the palace of life through the twelve palaces', () => {
  const at = (second: string) =>
    mapOf('1990-05-20 08:30', {}, { secondMoment: LocalDateTime.parse(second) }).xian;
  const birth = at('1990-05-20 08:30');
  expect(birth).toMatchObject({ xs: 1, zs: 0, xds: 0, dingg: 2 });
  expect(birth.xg.slice(1).reduce((sum, years) => sum + years, 0)).toBe(85.5);
  // Nine years, and a third of the 15.08 degrees in 申; then the next day.
  expect(birth.jiaoxian.slice(0, 2)).toEqual([
    '14年0个月9天',
    expect.stringMatching(/^2004-05-30 /),
  ]);
  const grown = at('2010-05-20 08:30');
  expect(grown.xs).toBe(21);
  expect(grown.dingg).toBe(1);
  expect(grown.xgcx[1]).toBeCloseTo(1990 + grown.chuxian, 9);
  // Life is in 申, and 小限 moves on by a palace a year; 月限 moves back by a palace a month.
  expect(at('2025-07-25 08:05')).toMatchObject({ xx: '酉', yx: '未' });
});

test('applies offsets and the direction of the nodes to the bodies', () => {
  const plain = mapOf('1990-05-20 08:30');
  const starOffsets = [1, ...new Array<number>(10).fill(0), 2];
  const moved = mapOf('1990-05-20 08:30', { starOffsets, luojiReversed: true });
  const difference = (index: number, from = index) =>
    Number(moved.xingdu[index]) - Number(plain.xingdu[from]);
  expect(difference(0)).toBeCloseTo(3, 3);
  expect(difference(2)).toBeCloseTo(2, 3);
  expect(difference(7, 8)).toBeCloseTo(2, 3);
});

test('applies offsets equally in 果老星宗, whose sun follows the terms', () => {
  const degrees = (starOffsets: number[]) => {
    const { gong } = mapOf('1990-05-20 08:30', { chartSystem: '果老星宗', starOffsets });
    return gong.map(([, , palace, inPalace]) => 30 * PALACES.indexOf(palace) + Number(inPalace));
  };
  const plain = degrees(new Array(12).fill(0));
  const moved = degrees([1, ...new Array(10).fill(0), 2]).map((degree, i) =>
    mod(degree - plain[i], 360),
  );
  expect(moved).toEqual(plain.map((_, i) => expect.closeTo(i === 0 ? 3 : 2, 1)));
});

test.each(['赤道星距', '黄道星距'] as const)(
  'keeps the sun of 果老星宗, which follows old tables of the terms, near the one in the sky (%s)',
  (coordinateSystem) => {
    const settings = { chartSystem: '果老星宗', coordinateSystem } as const;
    for (let month = 1; month <= 12; month++) {
      for (const day of ['01', '16']) {
        const { system } = computeQizhengChart(
          requestOf(`2024-${String(month).padStart(2, '0')}-${day}`, settings),
        );
        expect(Math.abs(mod(system.sunShift + 180, 360) - 180)).toBeLessThan(7);
      }
    }
  },
);

test('adds enabled points after the eleven bodies, with their own names', () => {
  const displayItems = { 0: true, 1: true, 2: true, 3: true, 32: true };
  const { gong, zhu, xingdu, shangS } = mapOf('1990-05-20 08:30', { displayItems });
  expect(gong).toHaveLength(18);
  expect(zhu.tongluo).toHaveLength(18);
  expect(zhu.tongchan.flat().sort()).toEqual([...BODIES, ...'凌天海冥顶升福'].sort());
  expect(xingdu.slice(15, 17)).toEqual([shangS.td, shangS.ss]);
});

test.each([
  ['1990-05-20 08:30', 1],
  ['1990-05-20 22:30', -1],
])(
  'places 福点 of %s as far from the ascendant as the moon is from the sun, by night to the other side',
  (birth, side) => {
    const { xingdu, shangS } = mapOf(birth, { displayItems: { 2: true, 3: true } });
    const [sun, moon, fortune] = [0, 1, 11].map((index) => Number(xingdu[index]));
    expect(mod(fortune - Number(shangS.ss), 360)).toBeCloseTo(mod(side * (moon - sun), 360), 3);
  },
);

test('describes a second moment like the birth of someone born then', () => {
  const secondMoment = LocalDateTime.parse('2025-07-25 08:05');
  // Bodies are placed in the mansions of the birth.
  const { lnshensa, lngong, lnnizhi, ...map } = mapOf('1990-05-20 08:30', BY_THE_STARS, {
    secondMoment,
  });
  const born: Record<string, unknown> = mapOf('2025-07-25 08:05', BY_THE_STARS);
  const passing = Object.entries(map).filter(([key]) => key.startsWith('ln'));
  expect(passing).toHaveLength(10);
  expect(Object.fromEntries(passing)).toEqual(
    Object.fromEntries(passing.map(([key]) => [key, born[key.slice(2)]])),
  );
  expect(map.Xsnfln).toEqual(born.Xsnfl);
  expect(lnshensa[branchIndex('巳')]).toContain('剑锋');
  const palacesOf = (places: readonly string[][]) => places.map((place) => place.slice(2));
  expect([lngong, lnnizhi].map(palacesOf)).toEqual(
    [born.gong, born.nizhi].map((places) => palacesOf(places as string[][])),
  );
});

test('returns plain data that is the same every time', () => {
  const map = mapOf('1990-05-20 08:30', { theme: '壬遁七政' });
  expect(JSON.parse(JSON.stringify(map))).toEqual(map);
  expect(mapOf('1990-05-20 08:30', { theme: '壬遁七政' })).toEqual(map);
});

test.each([
  [{ latitude: 91 }, 'latitude'],
  [{ longitude: Number.NaN }, 'longitude'],
  [{ secondMoment: undefined }, 'secondMoment'],
])('rejects a request with %o and names the value', (changes, name) => {
  const request = requestOf('1990-05-20 08:30', {}, changes as Changes);
  expect(() => computeQizhengChart(request)).toThrow(name);
});

test('replaces unknown settings with their defaults and preserves the others', () => {
  const damaged = {
    coordinateSystem: '银道',
    lifePalaceMethod: undefined,
    customMansionWidths: [360],
    starOffsets: [1, ...new Array(11).fill('1')],
    displayItems: null,
  };
  const stored = { ...damaged, splitZiHour: true } as unknown as Partial<QizhengSettings>;
  expect(mapOf('1990-05-20 23:30', stored)).toEqual(
    mapOf('1990-05-20 23:30', { splitZiHour: true }),
  );
});

test('subtracts the precession since the birth from a second moment only in systems that keep to the stars', () => {
  const secondMoment = LocalDateTime.parse('2022-01-01 12:00');
  const shiftOf = (chartSystem: QizhengSettings['chartSystem']) =>
    mod(
      computeQizhengChart(requestOf('1950-01-01 12:00', { chartSystem }, { secondMoment })).shift,
      360,
    );
  expect(shiftOf('郑案恒星')).toBeCloseTo(1, 1); // 50″ a year
  expect(shiftOf('回归今宿')).toBe(0);

  const settings = { chartSystem: '郑案恒星' } as const;
  const placesOf = (bodies: readonly { mansion: string; mansionDegree: number }[]) =>
    bodies.map(({ mansion, mansionDegree }) => mansion + mansionDegree.toFixed(0));
  const { second } = computeQizhengChart(requestOf('1950-01-01 12:00', settings, { secondMoment }));
  const { birth } = computeQizhengChart(requestOf('2022-01-01 12:00', settings));
  expect(placesOf(second.bodies)).toEqual(placesOf(birth.bodies));
});

test('treats a second moment before the birth as the birth', () => {
  const secondMoment = LocalDateTime.parse('1980-01-01 12:00');
  expect(mapOf('1990-05-20 08:30', {}, { secondMoment })).toEqual(mapOf('1990-05-20 08:30'));
});

test.each(['06-21', '12-21'])(
  'lets the sun pass each mountain of the compass once on %s',
  (day) => {
    const settings = { theme: '天星择日', compassMovingPlate: '相天动盘' } as const;
    const passed = Array.from({ length: 72 }, (_, i) => {
      const clock = `${Math.floor(i / 3)}`.padStart(2, '0');
      return computeQizhengChart(requestOf(`2000-${day} ${clock}:${(i % 3) * 2}0`, settings))
        .mountains.mountains[0].name;
    });
    const order = passed.filter((name, i) => name !== passed[i - 1]).join('');
    expect(order.replace(/^(.).*\1$/, (all) => all.slice(0, -1))).toBe(
      '子癸丑艮寅甲卯乙辰巽巳丙午丁未坤申庚酉辛戌乾亥壬',
    );
  },
);

test.each(SETTINGS.compassSunCorrection.names as QizhengSettings['compassSunCorrection'][])(
  'lets the sun rise in the east, culminate in the south and set in the west on the day of the equinox, by %s',
  (compassSunCorrection) => {
    const settings = {
      theme: '天星择日',
      compassMovingPlate: '相天动盘',
      compassSunCorrection,
    } as const;
    const mountains = ['06:08', '12:08', '18:08'].map((clock) => {
      const request = requestOf(`2000-03-20 ${clock}`, settings, { longitude: 120 });
      return computeQizhengChart(request).mountains.mountains[0].name;
    });
    expect(mountains).toEqual(['卯', '午', '酉']);
  },
);

// Midnight and noon by the sun on Svalbard.
test.each([
  ['2000-06-21 06:58', '昼'],
  ['2000-06-21 18:58', '昼'],
  ['2000-12-21 06:58', '夜'],
  ['2000-12-21 18:58', '夜'],
])('north of the polar circle %s is %s', (birth, dayOrNight) => {
  for (const dayNightRule of ['日出没时间', '日出没时辰'] as const) {
    const { shendu } = mapOf(birth, { dayNightRule }, { latitude: 78.2, longitude: 15.6 });
    expect(shendu.zhouye).toBe(dayOrNight);
  }
});
