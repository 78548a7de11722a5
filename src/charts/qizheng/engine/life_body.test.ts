import { expect, test } from 'vitest';
import { BRANCHES } from '../../../calendar_core/core/cycle';
import { type BirthFacts, computeBodyPalace, computeLifePalace } from './life_body';
import { DEFAULT_QIZHENG_SETTINGS, type SettingChanges } from './settings';
import { branchIndex } from './tables';

/**
 * 戌 has 30 degrees, 酉 40, 申 20 and the others 30. The mansions begin 5 degrees before them: 24
 * of 12 degrees from 壁 on, and 4 of 18.
 */
const SYSTEM = {
  palaceWidths: [30, 40, 20, ...new Array<number>(9).fill(30)],
  mansionWidths: [...new Array<number>(24).fill(12), ...new Array<number>(4).fill(18)],
  sunShift: -16,
  palaceShift: 26,
  mansionShift: 5,
};
const ASCENDANT = 128; // in 午, at 18 degrees

interface Birth {
  branch: string;
  clock: string;
  /** Times of sunrise, sunset, moonrise and moonset. */
  riseSet: string;
}

/** A birth with the sun in the middle of 酉, and the moon in the middle of 申. */
function factsOf({ branch, clock, riseSet }: Birth, settings: SettingChanges) {
  const facts = {
    settings: { ...DEFAULT_QIZHENG_SETTINGS, ...settings },
    system: SYSTEM,
    pillars: { hourPillar: { branch: { index: branchIndex(branch) } } },
    hours: Number(clock.slice(0, 2)),
    riseSet: { apparent: riseSet.split(' ').map((time) => `2000-05-20 ${time}:00`) },
    solarClock: clock,
    bodyDegrees: [40, 70],
  };
  return facts as unknown as BirthFacts;
}

const MORNING: Birth = { branch: '巳', clock: '09:00', riseSet: '04:40 16:50 14:20 03:10' };

test.each<[SettingChanges, palace: string, mansion: string, heavenPalace?: string]>([
  // Palaces are counted from 酉 for the hour 巳 until that of 卯, or of 寅, when the sun rises.
  [{ lifePalaceMethod: '太阳起生时顺数至卯' }, '未15', '鬼2'],
  [{ lifePalaceMethod: '太阳起生时顺数至日出' }, '午15', '星8'],
  [{ lifePalaceMethod: '太阳起生时顺数至日出', fixedLifePalace: '亥' }, '亥15', '室8'],
  [{ lifePalaceMethod: '地平上升宫', fixedLifePalace: '亥' }, '午18', '星11'],
  [{ lifePalaceMethod: '上升与日同络' }, '午20', '张1'],
  [{ theme: '天星择日', dateSelectionLifeMethod: '日出立命' }, '未15', '鬼2'],
  [{ theme: '天星择日', dateSelectionLifeMethod: '日落立命' }, '丑15', '女2'],
  // 240 degrees from the sun, its 20 in a sign once more, and 150 for the hours since 23:00
  [{ theme: '壬遁七政', heavenPlateRotation: '天盘时分转动' }, '未15', '井9', '午6'],
  // Which doesn't offer this.
  [{ theme: '七政四余', heavenPlateRotation: '天盘时分转动' }, '未15', '鬼2'],
])('with %o, life is in %s and %s', (settings, palace, mansion, heavenPalace = palace) => {
  const life = computeLifePalace(factsOf(MORNING, settings), ASCENDANT);
  expect(life.palace + life.palaceDegree).toBe(palace);
  expect(life.mansion + life.mansionDegree).toBe(mansion);
  expect(life.heavenPalace + life.heavenPalaceDegree).toBe(heavenPalace);
});

test.each<[SettingChanges, palace: string, mansion: string]>([
  [{ bodyPalaceMethod: '太阴为身' }, '申10', '参1'],
  // Palaces are counted from 申 for the hour 巳 until that of 酉, of the moonrise in 未, or of the
  // sunset in 申.
  [{ bodyPalaceMethod: '太阴起生时逆数至酉' }, '辰15', '亢8'],
  [{ bodyPalaceMethod: '太阴起生时逆数至月出' }, '午15', '星8'],
  [{ bodyPalaceMethod: '太阴起生时逆数至日落' }, '巳15', '轸2'],
  [{ theme: '壬遁七政', heavenPlateRotation: '天盘时分转动' }, '未10', '参1'],
])('with %o, the body is in %s and %s', (settings, palace, mansion) => {
  const body = computeBodyPalace(factsOf(MORNING, settings));
  expect([body.palace + body.palaceDegree, body.mansion + body.mansionDegree]).toEqual([
    palace,
    mansion,
  ]);
});

test.each([
  ['日出没时间', '辰巳午未申'],
  ['日出没时辰', '卯辰巳午未申'],
  ['卯昼酉夜', '寅卯辰巳午未'],
] as const)('with %s, births five minutes into %s are by day', (dayNightRule, branches) => {
  const isDayBirth = (branch: string, i: number) => {
    const clock = `${String((i * 2 + 23) % 24).padStart(2, '0')}:05`;
    const birth = { branch, clock, riseSet: '05:10 16:40 14:20 03:10' };
    return computeBodyPalace(factsOf(birth, { dayNightRule })).dayOrNight === '昼';
  };
  expect(BRANCHES.filter(isDayBirth).join('')).toBe(branches);
});
