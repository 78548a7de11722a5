import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { castQimen } from './cast';
import { initialQimenOptions, type QimenOptions } from './options';
import { starShiftBoard, starShiftSteps } from './star_shift';

const cast = (panType: QimenOptions['panType']) =>
  castQimen({
    ...initialQimenOptions,
    panMethod: '阴盘',
    definitionMethod: '默认',
    panType,
    divineTime: LocalDateTime.parse('2024-12-26 12:00'),
  }).gridData;
const starsAfter = (panType: QimenOptions['panType'], steps: number) =>
  starShiftBoard(cast(panType), panType, steps).map(({ jiuXing }) => jiuXing);

test('turns the outer ring by up to seven steps and keeps the center', () => {
  expect(starShiftSteps('转盘')).toEqual([1, 2, 3, 4, 5, 6, 7]);
  expect(cast('转盘')[8].jiuXing).toBe('天辅');
  expect([1, 4].map((steps) => starsAfter('转盘', steps).indexOf('天辅'))).toEqual([7, 0]);
  expect(starShiftBoard(cast('转盘'), '转盘', 3)[4]).toEqual(cast('转盘')[4]);
});

test('moves nine palaces along their numbers, including the center', () => {
  const [巽, 离, , , 中, , , 坎] = cast('飞盘').map(({ jiuXing }) => jiuXing);
  const moved = starsAfter('飞盘', 1);
  expect([moved[7], moved[8], moved[4]]).toEqual([离, 中, 巽]);
  expect(starsAfter('飞盘', 8)[1]).toBe(坎);
});

test('clears 门迫 when a door leaves its palace', () => {
  expect(cast('转盘').some(({ isMenPo }) => isMenPo)).toBe(true);
  expect(starShiftBoard(cast('转盘'), '转盘', 1).some(({ isMenPo }) => isMenPo)).toBe(false);
});
