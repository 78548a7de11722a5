import { flyStarNumbers } from '../../../calendar_core/day/nine_stars';
import { MOUNTAINS, type Mountain, mountainNamed } from '../../rules/mountains';
import { needChoice } from '../../rules/request_checks';
import { type XuankongChartType, xuankongChartTypes, xuankongMountainFacingTexts } from './options';

export interface XuankongRequest {
  /** 下元·九紫离火运; any text does that names the star of the period. */
  readonly period: string;
  /** 子山午向 */
  readonly shanXiang: string;
  readonly type: XuankongChartType;
}

/** Stars are written as digits. */
export interface XuankongPalace {
  /** The star of the period. */
  readonly yunXing: string;
  /** The stars of the mountain at the back and of the one in front. */
  readonly shanXing: string;
  readonly xiangXing: string;
  /** "子山" in the palace at the back, "午向" in the one in front, else empty. */
  readonly shan: string;
  readonly xiang: string;
}

/** The nine palaces row by row, south at the top. */
export type XuankongPlate = readonly XuankongPalace[];

const COLOUR_STARS = ['一白', '二黑', '三碧', '四绿', '五黄', '六白', '七赤', '八白', '九紫'];
const STAR_NAMES = [
  ...['一(贪狼)', '二(巨门)', '三(禄存)', '四(文昌)', '五(廉贞)', '六(武曲)', '七(破军)', '八(左辅)', '九(右弼)'],
];
/** The palace of each number of the Luo Shu: where the stars stand while 五 is in the centre. */
const LUO_SHU = flyStarNumbers(5);

export function buildXuankongPlate({ period, shanXiang, type }: XuankongRequest): XuankongPlate {
  const periodStars = flyStarNumbers(xuankongStarNumberByName(period));
  const { shan, xiang } = parseShanXiang(shanXiang);
  const usesReplacements = needChoice(type, xuankongChartTypes, '排盘类型') === '替卦';
  const starsOf = (mountain: Mountain) => flyMountainStars(periodStars[palaceOf(mountain)], mountain, usesReplacements);
  const [mountainStars, facingStars] = [starsOf(shan), starsOf(xiang)];
  return periodStars.map((star, palace) => ({
    yunXing: String(star),
    shanXing: String(mountainStars[palace]),
    xiangXing: String(facingStars[palace]),
    shan: palace === palaceOf(shan) ? `${shan.name}山` : '',
    xiang: palace === palaceOf(xiang) ? `${xiang.name}向` : '',
  }));
}

/** The plate with names for the stars of the period: 九(右弼). */
export const nameXuankongYunStars = (request: XuankongRequest): XuankongPlate =>
  buildXuankongPlate(request).map((palace) => ({ ...palace, yunXing: STAR_NAMES[Number(palace.yunXing) - 1] }));

/** 9 for 下元·九紫离火运. */
export function xuankongStarNumberByName(period: string) {
  const name = COLOUR_STARS.find((star) => period.includes(star));
  return COLOUR_STARS.indexOf(needChoice(name ?? period, COLOUR_STARS, '元运')) + 1;
}

function parseShanXiang(text: string) {
  const [shan, , xiang] = needChoice(text, xuankongMountainFacingTexts, '山向');
  return { shan: mountainNamed(shan)!, xiang: mountainNamed(xiang)! };
}

const palaceOf = ({ luoShu }: Mountain) => LUO_SHU.indexOf(luoShu);

/**
 * The period's star in the palace of a mountain goes to the centre. Around it the others rise or fall: as the mountain
 * that has the same place in the trigram of the star is yang or yin, and for 五, which has no trigram, the mountain itself.
 */
function flyMountainStars(star: number, mountain: Mountain, usesReplacement: boolean) {
  const centre = usesReplacement ? (counterpartOf(star, mountain)?.replacement ?? star) : star;
  const { polarity } = counterpartOf(centre, mountain) ?? mountain;
  return flyStarNumbers(centre, polarity === '阳' ? 1 : -1);
}

const counterpartOf = (star: number, { yuanLong }: Mountain) =>
  MOUNTAINS.find((each) => each.luoShu === star && each.yuanLong === yuanLong);
