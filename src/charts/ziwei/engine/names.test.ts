import { expect, test } from 'vitest';
import { palaceNameFromText, starNameFromText } from './names';
import { palaceNameMatch } from './palaces';

test.each([
  ['命', '命宫', true],
  ['兄', '兄弟宫', true],
  ['交友', '奴仆宫', true],
  ['子', '子女', true],
  ['官禄', '田宅', false],
  ['宫', '', false],
])('%s and %s name the same palace: %s', (one, other, expected) => {
  expect([palaceNameMatch(one, other), palaceNameMatch(other, one)]).toEqual([expected, expected]);
});

test('a name is read by its key or its text', () => {
  expect(['截空', 'jieLu', '紫微'].map(starNameFromText)).toEqual(['jieKong', 'jieLu', 'ziWeiMaj']);
  expect(palaceNameFromText('福德')).toBe('spiritPalace');
  expect(() => palaceNameFromText('福德宫')).toThrow('福德宫');
});
