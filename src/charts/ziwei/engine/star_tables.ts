import type { ZiweiEngineConfig } from './config';
import {
  type BrightnessEnum,
  brightnessFromText,
  type HeavenlyStemName,
  heavenlyStemKeys,
  type Mutagen,
  mutagenKeys,
  type StarName,
} from './names';
import { fixIndex } from './palaces';

/** The stars that receive 禄 权 科 忌, a row for each stem. */
const MUTAGEN_STARS: readonly (readonly StarName[])[] = [
  ['lianZhenMaj', 'poJunMaj', 'wuQuMaj', 'taiYangMaj'], // 甲
  ['tianJiMaj', 'tianLiangMaj', 'ziWeiMaj', 'taiYinMaj'], // 乙
  ['tianTongMaj', 'tianJiMaj', 'wenChangMin', 'lianZhenMaj'], // 丙
  ['taiYinMaj', 'tianTongMaj', 'tianJiMaj', 'juMenMaj'], // 丁
  ['tanLangMaj', 'taiYinMaj', 'youBiMin', 'tianJiMaj'], // 戊
  ['wuQuMaj', 'tanLangMaj', 'tianLiangMaj', 'wenQuMin'], // 己
  ['taiYangMaj', 'wuQuMaj', 'taiYinMaj', 'tianTongMaj'], // 庚
  ['juMenMaj', 'taiYangMaj', 'wenQuMin', 'wenChangMin'], // 辛
  ['tianLiangMaj', 'ziWeiMaj', 'zuoFuMin', 'wuQuMaj'], // 壬
  ['poJunMaj', 'juMenMaj', 'taiYinMaj', 'tanLangMaj'], // 癸
];

/** 庙 旺 得 利 平 不 陷 from 寅 to 丑. */
const BRIGHTNESS: Partial<Record<StarName, string>> = {
  ziWeiMaj: '旺旺得旺庙庙旺旺得旺平庙',
  tianJiMaj: '得旺利平庙陷得旺利平庙陷',
  taiYangMaj: '旺庙旺旺旺得得平不陷陷不',
  wuQuMaj: '得利庙平旺庙得利庙平旺庙',
  tianTongMaj: '利平平庙陷不旺平平庙旺不',
  lianZhenMaj: '庙平利陷平利庙平利陷平利',
  tianFuMaj: '庙得庙得旺庙得旺庙得庙庙',
  taiYinMaj: '旺陷陷陷不不利旺旺庙庙庙',
  tanLangMaj: '平利庙陷旺庙平利庙陷旺庙',
  juMenMaj: '庙庙陷旺旺不庙庙陷旺旺不',
  tianXiangMaj: '庙陷得得庙得庙陷得得庙庙',
  tianLiangMaj: '庙庙庙得庙旺陷得庙陷庙旺',
  qiShaMaj: '庙旺庙平旺庙庙旺庙平旺庙',
  poJunMaj: '得陷旺平庙旺得陷旺平庙旺',
  zuoFuMin: '庙陷庙平旺庙平陷庙不旺庙',
  youBiMin: '旺陷庙平旺庙不陷庙平庙庙',
  tianKuiMin: '—庙—旺—————旺旺旺',
  tianYueMin: '———旺—旺庙庙————',
  luCunMin: '庙庙—庙庙—庙庙—庙庙—',
  wenChangMin: '陷利得庙陷利得庙陷利得庙',
  wenQuMin: '平旺得庙陷旺得庙陷旺得庙',
  huoXingMin: '庙利陷得庙利陷得庙利陷得',
  lingXingMin: '庙利陷得庙利陷得庙利陷得',
  qingYangMin: '—陷庙—陷庙—陷庙—陷庙',
  tuoLuoMin: '陷—庙陷—庙陷—庙陷—庙',
  tianMaMin: '旺——平——旺——平——',
  tianKong: '陷平庙庙庙陷旺旺陷平陷平',
  diKongMin: '陷平陷庙庙平庙庙陷陷平陷',
  diJieMin: '平平陷不庙平庙平平—陷陷',
  tianYao: '旺庙陷平平旺陷庙庙陷陷平',
  jieShen: '庙—庙—庙—不—庙—庙—',
  tianXi: '庙旺陷庙庙陷旺庙陷旺旺陷',
  tianGuan: '平旺旺旺庙庙—平平旺——',
  tianFu: '旺平—旺平—庙庙—庙平—',
  tianKu: '平庙平不陷平庙不平平平庙',
  tianXu: '旺庙陷旺平陷庙旺陷平陷庙',
  longChi: '平庙庙陷不庙平庙陷旺旺平',
  fengGe: '庙旺陷庙平陷不庙庙旺庙平',
  hongLuan: '旺庙庙旺旺陷庙旺陷庙庙陷',
  guChen: '平——陷——平——陷——',
  guaSu: '——陷——不——陷——平',
  poSui: '———陷———平———陷',
  sanTai: '平陷庙平旺庙旺庙旺平平庙',
  baZuo: '庙平旺庙旺平庙庙平庙陷庙',
  engGuang: '平庙庙平庙旺平陷庙不平庙',
  tianGui: '平旺旺平庙旺陷庙旺平庙旺',
  tianCai: '庙旺陷庙旺平庙旺陷庙旺平',
  tianShou: '旺陷庙平平旺旺平庙旺平庙',
  jieKong: '陷平陷庙庙庙庙庙——陷不',
  xunKong: '陷平陷庙庙陷庙庙陷平陷平',
  tianShang: '平陷平平陷陷平平平旺陷平',
  nianJie: '庙庙庙旺庙得利旺庙得庙得',
  tianShi: '平平陷平平平平陷陷旺陷陷',
  huaGai: '——庙——陷——平——陷',
};

export const mutagenStarsOfStem = (
  stem: HeavenlyStemName,
  config: ZiweiEngineConfig,
): readonly StarName[] => config.mutagens?.[stem] ?? MUTAGEN_STARS[heavenlyStemKeys.indexOf(stem)];

/** Returns the mutagen that a stem gives to a star, if any. */
export const mutagenIndexOfStar = (
  star: StarName,
  stem: HeavenlyStemName,
  config: ZiweiEngineConfig,
): Mutagen | null => mutagenKeys[mutagenStarsOfStem(stem, config).indexOf(star)] ?? null;

export function starBrightness(
  star: StarName,
  palaceIndex: number,
  config: ZiweiEngineConfig,
): BrightnessEnum | null {
  const index = fixIndex(palaceIndex);
  const own = config.brightness?.[star];
  if (own) return own[index];
  const text = BRIGHTNESS[star]?.[index] ?? '—';
  return text === '—' ? null : brightnessFromText(text);
}
