import { expect, test } from 'vitest';
import { elementColours, housePositionColours, trigramColours, verdictColours } from './star_colours';

test.each([
  [verdictColours('安神'), '#166abb'],
  [verdictColours('吉中有凶'), '#166abb'],
  [verdictColours('小凶'), '#c33131'],
  [verdictColours(''), '#000000'],
  [elementColours('金水'), '#876300'],
  [trigramColours('艮'), '#5d4037'],
  [trigramColours('中'), '#000000'],
  [housePositionColours('喜神位'), '#6a3fb5'],
  [housePositionColours('喜神位 '), '#000000'],
])('%o is written in %s', ({ text }, colour) => {
  expect(text).toBe(colour);
});
