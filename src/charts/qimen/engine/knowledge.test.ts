import { expect, test } from 'vitest';
import { PALACE_NAMES } from '../../casting/palaces';
import {
  ELEMENTS_OF_PALACES,
  HOME_DOORS,
  HOME_STARS,
  READING_ORDER,
} from '../../casting/qimen_palaces';
import {
  qimenDoorPairText,
  qimenDoorStemText,
  qimenDoorText,
  qimenPalaceText,
  qimenSpiritText,
  qimenStarText,
  qimenStemPairText,
  qimenStemText,
} from './knowledge';

test('returns the text of a pair from its own row and column', () => {
  expect(qimenStemPairText('戊', '丙')).toMatch(/^青龙返首/);
  expect(qimenStemPairText('丙', '戊')).toMatch(/^飞鸟跌穴/);
  expect(qimenStemPairText('癸', '丁')).toMatch(/^腾蛇夭矫/);
  expect(qimenDoorPairText('开', '休')).toMatch('开店');
  expect(qimenDoorStemText('开', '丁')).toMatch('远方必有信来');
  expect([
    qimenDoorPairText('中', '休'),
    qimenDoorPairText('休', '中'),
    qimenDoorStemText('中', '戊'),
  ]).toEqual(['无', '无', '无']);
});

test('has a text for each stem, door, spirit, star and palace', () => {
  const texts = [
    ...[...'甲乙丙丁戊己庚辛壬癸'].map(qimenStemText),
    ...[...'休生伤杜景死惊开'].map((door) => qimenDoorText(`${door}门`)),
    ...'值符 腾蛇 太阴 六合 白虎 玄武 九地 九天 太常 朱雀 勾陈'.split(' ').map(qimenSpiritText),
    ...[...'蓬任冲辅英芮禽柱心'].map((star) => qimenStarText(`天${star}`)),
    ...[...'巽离坤震中兑艮坎乾'].map((palace) => qimenPalaceText(`${palace}宫`)),
  ];
  expect(texts.filter((text) => text.length < 10)).toEqual([]);
  expect([qimenDoorText('中门'), qimenStarText('芮禽'), qimenStemPairText('甲', '戊')]).toEqual([
    '',
    '',
    '',
  ]);
});

test('describes doors and stars with the palaces and elements that charts use', () => {
  for (const [i, number] of READING_ORDER.entries()) {
    const home = `居${PALACE_NAMES[i]}，属${ELEMENTS_OF_PALACES[number]}，`;
    expect(qimenStarText(HOME_STARS[number])).toContain(home);
    if (PALACE_NAMES[i] !== '中宫') {
      expect(qimenDoorText(HOME_DOORS[number])).toContain(HOME_DOORS[number] + home);
    }
  }
});

test('describes each palace by the trigram that the 先天 order has in its direction, and by its branches', () => {
  const described = PALACE_NAMES.filter((name) => name !== '中宫').map((name) => {
    const [, trigram, branches] = /属(.)宫。.*地支：(.*)。$/.exec(qimenPalaceText(name))!;
    return name[0] + trigram + branches.replace('，', '');
  });
  expect(described.join(' ')).toBe(
    '巽兑辰巳 离乾午 坤巽未申 震离卯 兑坎酉 艮震丑寅 坎坤子 乾艮戌亥',
  );
});
