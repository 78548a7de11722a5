import { Ganzhi } from '../../../calendar_core/core/cycle';

const pairs = (pillars: readonly string[]) =>
  [0, 2, 4, 6].map((index) => Ganzhi.named(pillars[index] + pillars[index + 1]));

export const pillarsText = (pillars: readonly string[]) => pairs(pillars).join(' ');

/** The 纳音 of the four pillars and the two void branches of each: 戌亥. */
export const pillarNayinAndVoid = (pillars: readonly string[]) => ({
  ny: pairs(pillars).map(({ nayin }) => nayin as string),
  kw: pairs(pillars).map(({ xunKong }) => xunKong.join('')),
});

/** 实 and 虚: the branches of the pillars, and of each pair of void branches the one that goes with the stem. */
export const pillarShiXu = (pillars: readonly string[]) => ({
  shi: pairs(pillars)
    .map(({ branch }) => branch)
    .join(''),
  xu: pairs(pillars)
    .map(({ stem, xunKong }) => xunKong[stem.index % 2])
    .join(''),
});
