import { expect, test } from 'vitest';
import { LOT_SETS, lotSections, lotTitleLines } from './lots';

test.each([
  ['吕祖灵签', 100, '第一签：/王母祝寿', '签诗'],
  ['关帝灵签', 100, '第一签：/甲甲 大吉 十八学士登瀛洲', '签诗 事宜 解曰 解签 东坡解 碧仙注'],
  ['诸葛灵签', 384, '第一签', '签诗'],
])(
  '%s has %i lots with a verse each; the first is %s with %s',
  async (name, count, title, headings) => {
    const set = LOT_SETS.find((one) => one.name === name)!;
    const lots = await set.load();
    expect(lots.length).toBe(count);
    expect(lotTitleLines(set, lots[0]).join('/')).toBe(title);
    expect(
      lotSections(set, lots[0])
        .map(({ heading }) => heading)
        .join(' '),
    ).toBe(headings);
    expect(lots.filter((lot) => lotSections(set, lot)[0]?.heading !== '签诗')).toEqual([]);
  },
);

test('puts each clause of a verse on its own line', async () => {
  const [first] = await LOT_SETS[1].load();
  expect(lotSections(LOT_SETS[1], first)[0].text.split('\n')).toEqual([
    '巍巍独步向云间，',
    '玉殿千官第一班。',
    '富贵荣华天付汝，',
    '福如东海寿如山。',
  ]);
});
