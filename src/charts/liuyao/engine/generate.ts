import { EarthlyBranch } from '../../../calendar_core/core/cycle';
import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { FourPillars } from '../../../calendar_core/core/pillars';
import { findLiuyaoHexagramRow, type LiuyaoHexagram } from '../../common/hexagram_rows';
import { needMoment, needWholeNumbers } from '../../common/request_checks';
import { sixRelativeOf } from '../../common/six_relatives';
import type { Trace } from '../../common/trace';
import { voidBranchesText } from '../../common/void_branches';
import type { LiuyaoChartData } from './chart_data';

export interface HexagramsAtTime {
  zhuGuaName: string;
  /** None when no line moves. */
  bianGuaName?: string | null;
  dongYao: readonly number[];
  dateTime: LocalDateTime;
}

const SIX_SPIRITS = [...'龙雀勾蛇虎玄'];
/** The spirit of the bottom line for each day stem. */
const FIRST_SPIRITS = '龙龙雀雀勾蛇虎虎玄玄';

/** Adds to the two hexagrams what depends on the day, and relates the changed one to the palace of the main one. */
export function generateLiuYaoData(request: HexagramsAtTime, trace?: Trace): LiuyaoChartData {
  const { zhuGuaName, bianGuaName, dateTime } = request;
  const dongYao = needWholeNumbers(request.dongYao, 1, 6, 'dongYao');
  const { dayPillar } = FourPillars.of(needMoment(dateTime, 'dateTime'));
  const zhuGua = findLiuyaoHexagramRow(zhuGuaName);
  const bianGua = bianGuaName ? relatedTo(zhuGua, findLiuyaoHexagramRow(bianGuaName)) : null;
  trace?.(`主卦: ${zhuGuaName}, 变卦: ${bianGuaName ?? '无'}, 动爻: ${dongYao}, 日柱: ${dayPillar}`);
  return {
    liuShen: sixSpiritsForDayStem(dayPillar.stem.index),
    zhuGua,
    bianGua,
    dongYao,
    guestInfo: null,
    questionData: null,
    qiGuaTime: null,
    qiGuaMethod: null,
    xunKong: voidBranchesText(dayPillar),
  };
}

function relatedTo({ WuXing }: LiuyaoHexagram, changed: LiuyaoHexagram): LiuyaoHexagram {
  const Yao = changed.Yao.map((line) => ({
    ...line,
    LiuQin: sixRelativeOf(WuXing, EarthlyBranch.named(line.DiZhi).element),
  }));
  return { ...changed, Yao };
}

function sixSpiritsForDayStem(stemIndex: number) {
  const first = SIX_SPIRITS.indexOf(FIRST_SPIRITS[stemIndex]);
  return Object.fromEntries(SIX_SPIRITS.map((_, i) => [i + 1, SIX_SPIRITS[(first + i) % 6]]));
}
