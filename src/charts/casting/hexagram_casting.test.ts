import { expect, test } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { hexagramByNumber, hexagramByTime } from './hexagram_casting';
import { hexagramNameOfLines } from './hexagrams';

/**
 * Calculated manually: year branch + month + day give the upper trigram, and with the hour the
 * lower one and the moving line.
 */
test.each([
  ['2025-01-16 16:00', '泽火革', 1, '辰年十二月十七日申时, a classical example: 34 and 43'],
  ['2025-04-13 06:00', '天风姤', 5, '巳年三月十六日卯时: 25 and 29'],
  ['2024-02-04 17:00', '天火同人', 3, 'after 立春, but still 卯年十二月廿五: 41 and 51'],
  ['2024-02-29 12:00', '泽天夬', 3, '辰年正月二十: 26 and 33'],
  ['2025-07-25 10:00', '风火家人', 1, 'leap month six counts as six: 13 and 19'],
  ['2025-01-28 22:59', '水泽节', 4, 'the last day of 辰年: 46 and 58'],
  ['2025-01-28 23:30', '地天泰', 3, 'already 巳年正月初一: 8 and 9'],
  ['2025-01-29 00:30', '地天泰', 3, 'the same hour'],
])('at %s casts %s with moving line %i (%s)', (moment, name, movingLine) => {
  const cast = hexagramByTime(LocalDateTime.parse(moment));
  expect([hexagramNameOfLines(cast.lines), cast.movingLine]).toEqual([name, movingLine]);
});

test.each([
  ['12345', 1, '火雷噬嗑', 4],
  ['2024', 0, '泽水困', 2],
  ['2024', 7, '泽水困', 3],
  [' 007 ', 0, '艮为山', 2],
  ['+10', 0, '天地否', 1],
  ['0', 0, '坤为地', 6],
  ['9007199254740993', 0, '风天小畜', 6],
  ['9223372036854775807', 0, '山天大畜', 4],
])('for number %s and hour %i casts %s with moving line %i', (text, hour, name, movingLine) => {
  const cast = hexagramByNumber(text, hour);
  expect([hexagramNameOfLines(cast.lines), cast.movingLine]).toEqual([name, movingLine]);
});

test.each([
  ['  ', '请填写数字', 'error'],
  ['12 34', '数字格式错误', 'error'],
  ['1.5', '数字格式错误', 'error'],
  ['9223372036854775808', '数字格式错误', 'error'],
  ['-3', '请输入非负整数', 'info'],
])('rejects the number "%s": %s', (text, message, kind) => {
  expect(() => hexagramByNumber(text)).toThrow(expect.objectContaining({ message, kind }));
});
