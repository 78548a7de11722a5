import { hongLuanOf, nianJieOf } from './adjective_stars';
import type { FlowScope, PalaceStars } from './model';
import {
  type EarthlyBranchName,
  earthlyBranchNames,
  type HeavenlyStemName,
  heavenlyStemNames,
  starNameFromText,
} from './names';
import { pick, placeStars } from './place_stars';
import { KUI_BY_STEM, LU_BY_STEM, MA_BY_TRIAD, YUE_BY_STEM } from './stars';

/** 运魁, 流魁, 月魁, 日魁 and 时魁 are one star in five periods. */
const PREFIXES: Readonly<Record<FlowScope, string>> = {
  decadal: '运',
  yearly: '流',
  monthly: '月',
  daily: '日',
  hourly: '时',
};

/** The moving stars of a period, by its stem and branch. */
export function horoscopeStarsOf(
  stemName: HeavenlyStemName,
  branchName: EarthlyBranchName,
  scope: FlowScope,
): PalaceStars {
  const stem = heavenlyStemNames.indexOf(stemName);
  const branch = earthlyBranchNames.indexOf(branchName);
  const star = (name: string) => starNameFromText(PREFIXES[scope] + name);
  const lu = pick(LU_BY_STEM, stem);
  const luan = hongLuanOf(branch);
  return placeStars(
    [
      ['helper', scope === 'yearly' ? { nianJie: nianJieOf(branch) } : {}],
      [
        'soft',
        {
          [star('魁')]: pick(KUI_BY_STEM, stem),
          [star('钺')]: pick(YUE_BY_STEM, stem),
          [star('昌')]: pick('巳午申酉申酉亥子寅卯', stem),
          [star('曲')]: pick('酉申午巳午巳卯寅子亥', stem),
        },
      ],
      ['luCun', { [star('禄')]: lu }],
      ['tough', { [star('羊')]: lu + 1, [star('陀')]: lu - 1 }],
      ['tianMa', { [star('马')]: pick(MA_BY_TRIAD, branch % 4) }],
      ['flower', { [star('鸾')]: luan, [star('喜')]: luan + 6 }],
    ],
    scope,
  );
}
