import { expect, test } from 'vitest';
import {
  earthlyBranchFromText,
  genderFromText,
  heavenlyStemFromText,
  palaceNameFromText,
  starNameFromText,
} from './names';
import { palaceNameMatch } from './palaces';

test.each([
  [starNameFromText, { 截空: 'jieKong', jieLu: 'jieLu', 紫微: 'ziWeiMaj' }, '紫薇'],
  [palaceNameFromText, { 福德: 'spiritPalace', soulPalace: 'soulPalace' }, '福德宫'],
  [genderFromText, { 女: 'female', female: 'female' }, 'woman'],
  [earthlyBranchFromText, { 午: 'wuEarthly', wuEarthly: 'wuEarthly' }, 'wuHeavenly'],
  [heavenlyStemFromText, { 戊: 'wuHeavenly' }, 'wuEarthly'],
])('%o accepts a key or its text', (parse, names, unknown) => {
  expect(Object.keys(names).map((name) => parse(name))).toEqual(Object.values(names));
  expect(() => parse(unknown)).toThrow(unknown);
});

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
