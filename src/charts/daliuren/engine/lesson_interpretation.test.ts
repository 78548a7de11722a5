import { expect, test } from 'vitest';
import { Ganzhi } from '../../../calendar_core/core/cycle';
import { interpretLesson } from './lesson_interpretation';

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
  expect(interpretLesson(Ganzhi.named(day), turn, '涉害深度法').sections.课体).toMatch(new RegExp(`^${form}。`));
});
