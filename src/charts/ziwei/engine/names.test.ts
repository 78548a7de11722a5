import { expect, test } from 'vitest';
import { starNameFromText } from './names';

test('a star is read by its key or its text', () => {
  expect(['截空', 'jieLu', '紫微'].map(starNameFromText)).toEqual(['jieKong', 'jieLu', 'ziWeiMaj']);
  expect(() => starNameFromText('紫薇')).toThrow('紫薇');
});
