import { expect, test } from 'vitest';
import { eightDirections } from './eight_directions';
import { jiugongCells } from './nine_palaces';
import { daojiaPalaceLore, jiangshiPalaceLore } from './palace_lore';

test('spreads 大安, 留连 and 速喜 over nine palaces', () => {
  const cells = jiugongCells(
    { tianGong: '大安', diGong: '留连', renGong: '速喜', shiChen: '子时' },
    9,
  );
  expect(cells.map((cell) => cell.liushen).join(' ')).toBe(
    '大安 小吉 小吉 空亡 速喜 速喜 赤口 赤口 留连',
  );
  expect(cells.map((cell) => cell.sangongjuxiang || '-').join('')).toBe('乾---兑---坤');
  expect(cells.map((cell) => cell.bagua).join('')).toBe('巽离坤震中兑艮坎乾');
  expect(cells.map((cell) => cell.jiugongfeixing).join(' ')).toBe(
    '左辅 文昌 武曲 破军 右弼 巨门 禄存 廉贞 贪狼',
  );
});

test.each([
  ['速喜', '子时', '留连乾 小吉坎 留连艮 大安震 留连巽 速喜离 留连坤 赤口兑'],
  ['大安', '子时', '留连坤 赤口兑 留连乾 小吉坎 留连艮 大安震 留连巽 速喜离'],
  ['空亡', '辰时', '留连艮 大安震 留连巽 速喜离 留连坤 赤口兑 留连乾 小吉坎'],
] as const)('lays out the eight directions of %s at %s', (palace, hour, ring) => {
  expect(
    eightDirections(palace, hour)
      .map((cell) => cell.palace + cell.trigram)
      .join(' '),
  ).toBe(ring);
});

test('describes each palace by its own text in both schools', () => {
  for (const lore of [daojiaPalaceLore, jiangshiPalaceLore]) {
    for (const [name, { message }] of Object.entries(lore)) expect(message.slice(0, 2)).toBe(name);
  }
});
