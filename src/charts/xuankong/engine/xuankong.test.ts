import { expect, test } from 'vitest';
import { MOUNTAINS } from '../../casting/mountains';
import { computeDragonVerse } from './dragon_verse';
import { xuankongChartTypes, xuankongMountainFacingTexts, xuankongPeriodTexts } from './options';
import { buildXuankongPlate, nameXuankongYunStars, type XuankongPlate } from './plate';

/** Formats each palace as period, mountain and facing star. */
const textOf = (plate: XuankongPlate) =>
  plate.map(({ yunXing, shanXing, xiangXing }) => yunXing + shanXing + xiangXing).join(' ');

test.each([
  ['下元·九紫离火运', '子山午向', '下卦', '863 418 681 772 954 236 327 599 145'],
  ['下元·九紫离火', '子山午向', '替卦', '865 411 683 774 956 238 329 592 147'],
  ['下元·八白艮土运', '壬山丙向', '下卦', '752 397 579 661 843 125 216 488 934'],
  ['下元·八白艮土运', '壬山丙向', '替卦', '779 325 597 688 861 143 234 416 952'],
  ['下元·八白艮土运', '子山午向', '下卦', '734 388 516 625 843 161 279 497 952'],
] as const)('computes the plate of %s %s %s', (period, shanXiang, type, plate) => {
  expect(textOf(buildXuankongPlate({ period, shanXiang, type }))).toBe(plate);
});

// 旺山旺向, as listed in handbooks: the period's own star is at the back and in front.
test.each([
  [1, ''],
  [5, '子癸丑卯乙辰午丁未酉辛戌'],
  [7, '卯乙辰酉辛戌'],
  [8, '丑巽巳未乾亥'],
  [9, ''],
])('the best houses of period %i have their back at %s', (number, mountains) => {
  const best = xuankongMountainFacingTexts.filter((shanXiang) => {
    const plate = buildXuankongPlate({
      period: xuankongPeriodTexts[number - 1],
      shanXiang,
      type: '下卦',
    });
    const back = plate.find(({ shan }) => shan);
    const front = plate.find(({ xiang }) => xiang);
    return back?.shanXing === String(number) && front?.xiangXing === String(number);
  });
  expect(best.map(([mountain]) => mountain).join('')).toBe(mountains);
});

test('replaces stars as the verse says', () => {
  const mountainsOf = (star: number) => MOUNTAINS.filter(({ replacement }) => replacement === star);
  const verse = [1, 2, 6, 7, 9].map((star) =>
    mountainsOf(star)
      .map(({ name }) => name)
      .join(''),
  );
  expect(verse).toEqual(['子癸甲申', '壬卯乙未坤', '辰巽巳戌乾亥', '丑艮丙酉辛', '寅午丁庚']);
});

test('names the stars of the period and marks the mountains of back and front', () => {
  const plate = nameXuankongYunStars({
    period: '下元·九紫离火运',
    shanXiang: '子山午向',
    type: '下卦',
  });
  expect(plate[4].yunXing).toBe('九(右弼)');
  expect(plate.map(({ shan, xiang }) => shan + xiang).join('|')).toBe('|午向||||||子山|');
});

test('has all nine numbers for each of the three stars in every plate', () => {
  const plates = xuankongPeriodTexts.flatMap((period) =>
    xuankongMountainFacingTexts.flatMap((shanXiang) =>
      xuankongChartTypes.map((type) => buildXuankongPlate({ period, shanXiang, type })),
    ),
  );
  expect(plates).toHaveLength(432);
  for (const plate of plates) {
    for (const star of ['yunXing', 'shanXing', 'xiangXing'] as const) {
      expect(
        plate
          .map((palace) => palace[star])
          .sort()
          .join(''),
      ).toBe('123456789');
    }
  }
});

test.each([
  ['水口在壬', '亥壬', '贪狼 武曲 破军 廉贞 右弼 破军 禄存 巨门 破军 文曲 左辅 破军'],
  ['', '午丁', '破军 禄存 巨门 破军 文曲 左辅 破军 贪狼 武曲 破军 廉贞 右弼'],
  ['水口在子', '子癸', '破军 左辅 文曲 破军 巨门 禄存 破军 右弼 廉贞 破军 武曲 贪狼'],
])('computes 排龙诀 (%s)', (waterExit, pair, stars) => {
  const ring = computeDragonVerse(waterExit);
  expect([ring.groupedMountains[ring.shuiKouIndex], ring.outerStars.join(' ')]).toEqual([
    pair,
    stars,
  ]);
});

test('starts from the center without mountains and defaults to the ninth period', () => {
  const plate = buildXuankongPlate({ period: '', shanXiang: '', type: '下卦' });
  expect(textOf(plate)).toBe('888 444 666 777 999 222 333 555 111');
  expect(plate.map(({ shan, xiang }) => shan + xiang).join('')).toBe('');
});
