import type { FourPillars } from '../../../calendar_core/core/pillars';

/** The 纳音 of the four pillars and the two void branches of each: 戌亥. */
export const pillarNayinAndVoid = ({ all }: FourPillars) => ({
  ny: all.map(({ nayin }) => nayin as string),
  kw: all.map(({ xunKong }) => xunKong.join('')),
});

/**
 * Returns 实, the branches of the pillars, and 虚, the one of each pair of void branches that
 * matches the stem.
 */
export const pillarShiXu = ({ all }: FourPillars) => ({
  shi: all.map(({ branch }) => branch).join(''),
  xu: all.map(({ stem, xunKong }) => xunKong[stem.index % 2]).join(''),
});
