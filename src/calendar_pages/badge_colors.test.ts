import { expect, test } from 'vitest';
import { elementColors, housePositionColors, trigramColors, verdictColors } from './badge_colors';

test.each([
  [verdictColors('安神'), '#166abb'],
  [verdictColors('吉中有凶'), '#166abb'],
  [verdictColors('小凶'), '#c33131'],
  [verdictColors(''), '#000000'],
  [elementColors('金水'), '#876300'],
  [trigramColors('艮'), '#5d4037'],
  [trigramColors('中'), '#000000'],
  [housePositionColors('喜神位'), '#6a3fb5'],
  [housePositionColors('喜神位 '), '#000000'],
])('%o has the text color %s', ({ text }, color) => {
  expect(text).toBe(color);
});
