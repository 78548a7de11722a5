import { expect, test } from 'vitest';
import { elementColours, housePositionColours, trigramColours, verdictColours } from './star_colours';

test.each([
  [verdictColours('安神'), '#1976d2'],
  [verdictColours('吉中有凶'), '#1976d2'],
  [verdictColours('小凶'), '#d32f2f'],
  [verdictColours(''), '#000000'],
  [elementColours('金水'), '#ff8f00'],
  [trigramColours('艮'), '#5d4037'],
  [trigramColours('中'), '#000000'],
  [housePositionColours('喜神位'), '#7e57c2'],
  [housePositionColours('喜神位 '), '#000000'],
])('%o is written in %s', ({ text }, colour) => {
  expect(text).toBe(colour);
});
