import { expect, test } from 'vitest';
import guaci from './data/guaci.json';
import { findLiuyaoHexagramRow } from './hexagram_rows';
import { hexagramNamed, hexagramNameOfLines, hexagrams } from './hexagrams';

const rows = hexagrams.map(({ name }) => findLiuyaoHexagramRow(name));

test('has different lines for every hexagram, which match its row', () => {
  expect(new Set(hexagrams.map(({ lines }) => lines.join(''))).size).toBe(64);
  for (const [i, { name, lines, number }] of hexagrams.entries()) {
    expect(hexagramNameOfLines(lines)).toBe(name);
    expect(rows[i]).toMatchObject({ Name: name, Order: number });
    expect(rows[i].Yao.map((line) => [line.Order, line.Symbol])).toEqual(
      lines.map((line, j) => [j + 1, line ? '阳爻' : '阴爻']),
    );
  }
});

test('has eight hexagrams in each palace, with 世 and 应 three lines apart and six different mansions', () => {
  for (const palace of '乾兑离震巽坎艮坤') {
    const kinds = rows
      .filter((row) => row.Houses === `${palace}宫`)
      .map((row) => row.Type.split(' ')[0]);
    expect(kinds.sort()).toEqual(
      ['本宫', '一世', '二世', '三世', '四世', '五世', '游魂', '归魂'].sort(),
    );
  }
  for (const { Yao } of rows) {
    const self = Yao.filter((line) => line.IsShiYao);
    const other = Yao.filter((line) => line.IsYingYao);
    expect([self.length, other.length, Math.abs(self[0].Order - other[0].Order)]).toEqual([
      1, 1, 3,
    ]);
    expect(new Set(Yao.map((line) => line.XingXiu)).size).toBe(6);
  }
});

/**
 * Relative, stem and branch of each line, then the line of 世 and the type, from published charts.
 */
test.each([
  ['乾为天', '子孙甲子 妻财甲寅 父母甲辰 官鬼壬午 兄弟壬申 父母壬戌', 6, '本宫 六冲'],
  ['坤为地', '兄弟乙未 父母乙巳 官鬼乙卯 兄弟癸丑 妻财癸亥 子孙癸酉', 6, '本宫 六冲'],
  ['火风鼎', '子孙辛丑 官鬼辛亥 妻财辛酉 妻财己酉 子孙己未 兄弟己巳', 2, '二世'],
  ['地天泰', '妻财甲子 官鬼甲寅 兄弟甲辰 兄弟癸丑 妻财癸亥 子孙癸酉', 3, '三世 六合'],
  ['火天大有', '子孙甲子 妻财甲寅 父母甲辰 兄弟己酉 父母己未 官鬼己巳', 3, '归魂'],
  ['雷山小过', '父母丙辰 官鬼丙午 兄弟丙申 官鬼庚午 兄弟庚申 父母庚戌', 4, '游魂'],
])('%s', (name, lines, self, type) => {
  const row = findLiuyaoHexagramRow(name);
  expect(row.Yao.map((line) => line.LiuQin + line.TianGan + line.DiZhi).join(' ')).toBe(lines);
  expect([row.Yao.findIndex((line) => line.IsShiYao) + 1, row.Type]).toEqual([self, type]);
});

test('has the mansion, the nayin and both hidden spirits of a line', () => {
  const [first] = findLiuyaoHexagramRow('火风鼎').Yao;
  expect([first.XingXiu, first.XingGong, first.NaYin]).toEqual(['胃', '刀', '壁上土']);
  expect(first.FuShen1).toEqual([{ LiuQin: '父母', TianGan: '己', DiZhi: '卯', NaYin: '城头土' }]);
  expect(first.FuShen2).toEqual([{ LiuQin: '父母', TianGan: '戊', DiZhi: '寅', NaYin: '城头土' }]);
});

test('has the same judgments as the rows, in the order of the hexagrams', () => {
  expect(guaci.map(({ number, guaCi }) => [number, guaCi])).toEqual(
    rows.map((row) => [row.Order, row.YaoCi.split('\n')[0]]),
  );
  expect(guaci[0]).toEqual({ number: 1, name: '乾', guaCi: '元亨利贞。' });
});

test('rejects unknown names and lines', () => {
  expect(() => hexagramNamed('鼎')).toThrow('鼎');
  expect(() => hexagramNameOfLines([1, 1, 1])).toThrow('1,1,1');
  expect(() => hexagramNameOfLines([1, 1, 1, 1, 1, 2])).toThrow('1,1,1,1,1,2');
});
