import { expect, test } from 'vitest';
import { Ganzhi } from '../../../calendar_core/core/cycle';
import { fourLessons } from '../../casting/liuren_plate';
import { interpretLesson } from './lesson_interpretation';
import { findTransmissions, isAttack, isTheft } from './transmissions';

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
  expect(interpretLesson(Ganzhi.named(day), turn, '涉害深度法').课体).toMatch(
    new RegExp(`^${form}。`),
  );
});

test('names the transmissions by the other 涉害 method if they differ', () => {
  const { 三传 } = interpretLesson(Ganzhi.named('丁卯'), 4, '涉害深度法');
  expect(三传).toMatch(
    /^初传亥（官鬼）旬空，中传卯（父母），末传未（子孙）。.*若用直取孟仲季，三传为未亥卯。$/,
  );
  expect(interpretLesson(Ganzhi.named('甲子'), 4, '涉害深度法').三传).not.toContain('若用');
});

test('describes what the upper branches do to the stem and the branch of the day', () => {
  const textOf = (day: string, turn: number) =>
    interpretLesson(Ganzhi.named(day), turn, '涉害深度法').干支;
  expect(textOf('甲子', 4)).toMatch(/^干上午由日干所生，.*；支上辰克日支，/);
  expect(textOf('甲子', 10)).toMatch(/^干上子生日干，.*；支上戌克日支，/);
});

/** Three branches of a triad, or at equal steps. */
test('names the shape of the transmissions of all 720 lessons', () => {
  const triads = { 申子辰: '会成水局', 亥卯未: '会成木局', 寅午戌: '会成火局', 巳酉丑: '会成金局' };
  const names = new Map([
    ...Object.entries(triads),
    ['1 1', '进茹'],
    ['11 11', '退茹'],
    ['2 2', '顺间传'],
    ['10 10', '逆间传'],
  ]);
  for (const day of Ganzhi.all) {
    for (let turn = 0; turn < 12; turn++) {
      const { branches } = findTransmissions(day, turn, '涉害深度法');
      const triad = Object.keys(triads).find((members) =>
        branches.every(({ name }) => members.includes(name)),
      );
      const steps = [1, 2]
        .map((i) => (branches[i].index - branches[i - 1].index + 12) % 12)
        .join(' ');
      const isTriad = triad && new Set(branches).size === 3;
      const shape = /会成.局|[进退]茹|.间传/.exec(interpretLesson(day, turn, '涉害深度法').三传);
      expect(shape?.[0], branches.join('')).toBe(names.get(isTriad ? triad : steps));
    }
  }
});

test('says that nothing clashes only of lessons without a clash', () => {
  for (const day of Ganzhi.all) {
    for (let turn = 0; turn < 12; turn++) {
      const hasClash = fourLessons(day, turn).some((lesson) => isTheft(lesson) || isAttack(lesson));
      const { 课体 } = interpretLesson(day, turn, '涉害深度法');
      if (!课体.startsWith('独足')) expect(课体.includes('无克'), day.name + turn).toBe(!hasClash);
    }
  }
});
