import { expect, test } from 'vitest';
import { BRANCHES, EarthlyBranch } from '../../../calendar_core/core/cycle';
import { computeDignities } from './dignities';
import type { PatternRequest } from './pattern_facts';
import { evaluatePatterns } from './patterns';
import type { ChartBody } from './placement';
import { BODIES, MANSIONS } from './tables';

interface Sketch {
  /** Palace branches of 日 月 水 金 火 木 土 计 罗 孛 炁, and their mansions. */
  palaces: string;
  mansions?: string;
  life?: string;
  month?: string;
  day?: number;
  light?: '昼' | '夜';
  moonDegrees?: readonly [inPalace: number, inMansion: number];
  shensha?: Readonly<Record<string, string>>;
}

function patternsOf(sketch: Sketch) {
  const { palaces, mansions = '虚毕亢亢亢亢亢亢亢亢亢', life = '子', month = '寅', day = 10, light = '昼' } = sketch;
  const { moonDegrees = [15, 5], shensha = {} } = sketch;
  const request = {
    pillars: { monthPillar: { branch: EarthlyBranch.named(month) } },
    lunar: { day },
    life: { palace: life, mansion: '角', lord: '木', palaceDegree: 15, mansionDegree: 5 },
    body: { palace: '子', dayOrNight: light },
    system: { mansionWidths: MANSIONS.map(() => 360 / 28) },
    bodies: BODIES.map((_, index) => ({
      palace: palaces[index],
      mansion: mansions[index],
      palaceDegree: index === 1 ? moonDegrees[0] : 15,
      mansionDegree: index === 1 ? moonDegrees[1] : 5,
    })),
    margin: 1.5,
    shensha: BRANCHES.map((branch) => (shensha[branch] ?? '').split(' ')),
  };
  return evaluatePatterns(request as unknown as PatternRequest);
}

test.each<[string, Sketch, string[], string[]]>([
  ['sun in the east, moon in the west', { palaces: '寅申子丑丑丑丑丑丑丑丑' }, ['日东月西', '阴阳得地'], []],
  ['moon in the east, sun in the west', { palaces: '申寅子丑丑丑丑丑丑丑丑' }, [], ['日西月东', '日月失所']],
  ['a moon alone in winter', { palaces: '申寅子丑丑丑丑丑丑丑丑', month: '子' }, ['孤月独明'], ['寒月单行']],
  [
    '罗 with the moon in a moonless night',
    { palaces: '申寅子丑丑丑丑丑寅丑丑', day: 5, light: '夜' },
    ['罗月交辉'],
    [],
  ],
  ['Mars in 午', { palaces: '申寅子丑午丑丑丑丑丑丑' }, ['火旺南离'], ['火遇金罗']],
  [
    'six of the seven in mansions of their own',
    { palaces: '申寅子丑午丑丑丑丑丑丑', mansions: '房心箕亢尾角亢亢亢亢亢' },
    ['七政殿垣', '日月升殿'],
    [],
  ],
  ['all seven in the south', { palaces: '巳午未巳午未巳丑丑丑丑', life: '午' }, ['众曜拱南'], []],
  [
    'sun and moon around a bad palace with a good and a bad star',
    { palaces: '子辰丑丑丑丑丑丑丑丑丑', life: '辰', shensha: { 申: '驿马 劫杀 太岁' } },
    ['日月拱驿马'],
    ['日月拱迁宫', '日月拱劫杀'],
  ],
  [
    'moon and sun around that palace',
    { palaces: '辰子丑丑丑丑丑丑丑丑丑', life: '辰', shensha: { 申: '驿马' } },
    ['日月拱驿马'],
    ['日月拱迁宫'],
  ],
  ['sun and moon beside the palace of life', { palaces: '亥丑寅寅寅寅寅寅寅寅寅' }, ['日月夹命宫'], []],
  [
    'a blade in life and body',
    { palaces: '亥丑寅寅寅寅寅寅寅寅寅', shensha: { 子: '羊刃 的杀' } },
    [],
    ['身命坐刃', '的刃守命'],
  ],
  ['a moon on the border of her palace', { palaces: '亥丑寅寅寅寅寅寅寅寅寅', moonDegrees: [29, 5] }, [], ['身坐两歧']],
])('recognizes %s', (_, sketch, favorable, unfavorable) => {
  const result = patternsOf(sketch);
  expect(result.favorable).toEqual(expect.arrayContaining(favorable));
  expect(result.unfavorable).toEqual(expect.arrayContaining(unfavorable));
});

test('omits patterns if one of their conditions fails', () => {
  const moonlit = patternsOf({ palaces: '申寅子丑丑丑丑丑寅丑丑', day: 6, light: '夜' });
  expect(moonlit.favorable).not.toContain('罗月交辉');
  expect(moonlit.favorable).not.toContain('孤月独明');
  const inside = patternsOf({ palaces: '亥丑寅寅寅寅寅寅寅寅寅', moonDegrees: [28.5, 5] });
  expect(inside.unfavorable).not.toContain('身坐两歧');
  const blade = patternsOf({ palaces: '亥丑寅寅寅寅寅寅寅寅寅', shensha: { 子: '羊刃' } });
  expect(blade.unfavorable).not.toContain('的刃守命');
  expect(patternsOf({ palaces: '巳午未巳午未巳丑丑丑丑', life: '申' }).favorable).not.toContain('众曜拱南');
});

// The traditional list, read for eleven palaces at a time: 日 月 水 金 火 木 土 计 罗 孛 炁.
test.each([
  ['午未申酉戌亥子卯午子亥', '殿垣庙乐 垣乐 垣旺乐 垣庙乐 垣 垣庙乐 垣庙乐 旺乐 庙 乐 旺'],
  ['戌戌戌辰丑子巳子戌亥戌', '殿旺 庙 怒 垣庙乐 旺喜 怒 怒 喜 喜 喜 喜'],
  ['寅酉午寅酉未卯巳寅未申', '殿喜 旺 庙 怒 怒 旺喜 旺 庙 庙 庙 庙'],
])('determines the dignities of bodies in %s', (palaces, dignities) => {
  const bodies = BODIES.map((name, i) => ({ name, palace: palaces[i], mansion: '星' }) as ChartBody);
  const marks = computeDignities(bodies).marks.slice(0, 11);
  expect(marks.map((names) => names.join('')).join(' ')).toBe(dignities);
});
