import { expect, test } from 'vitest';
import { Ganzhi } from '../../../calendar_core/core/cycle';
import { interpretLesson } from './lesson_interpretation';
import { findTransmissions } from './transmissions';

test.each([
  ['元首', '甲子', 4],
  ['重审', '甲子', 1],
  ['知一', '甲子', 5],
  ['涉害', '丁卯', 4],
  ['蒿矢', '丙寅', 9],
  ['弹射', '戊辰', 3],
  ['虎视', '庚午', 1],
  ['掩目', '己巳', 1],
  ['昴星', '戊辰', 6],
  ['别责', '辛未', 3],
  ['八专', '丁未', 3],
  ['独足', '己未', 2],
  ['伏吟', '癸酉', 0],
  ['自任', '甲子', 0],
  ['自信', '丁丑', 0],
  ['无依', '甲子', 6],
  ['无亲', '丁丑', 6],
])('describes %s for a %s day with a plate offset of %i', (form, day, turn) => {
  expect(interpretLesson(Ganzhi.named(day), turn, '涉害深度法').课体).toMatch(new RegExp(`^${form}。`));
});

test('names the transmissions by the other 涉害 method if they differ', () => {
  const { 三传 } = interpretLesson(Ganzhi.named('丁卯'), 4, '涉害深度法');
  expect(三传).toMatch(/^初传亥（官鬼）旬空，中传卯（父母），末传未（子孙）。.*若用直取孟仲季，三传为未亥卯。$/);
  expect(interpretLesson(Ganzhi.named('甲子'), 4, '涉害深度法').三传).not.toContain('若用');
});

test('names the element of three transmissions that form a triad', () => {
  const triads: [string, string][] = [
    ['申子辰', '水'],
    ['亥卯未', '木'],
    ['寅午戌', '火'],
    ['巳酉丑', '金'],
  ];
  for (const day of Ganzhi.all) {
    for (let turn = 0; turn < 12; turn++) {
      const branches = findTransmissions(day, turn, '涉害深度法').branches.map(({ name }) => name);
      const triad = triads.find(([members]) => [...members].every((name) => branches.includes(name)));
      const named = /会成(.)局/.exec(interpretLesson(day, turn, '涉害深度法').三传);
      expect(named?.[1], branches.join('')).toBe(triad?.[1]);
    }
  }
});
