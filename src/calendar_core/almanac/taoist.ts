import {
  taoistEightNodeTable,
  taoistFestivalRemarks,
  taoistFestivalTable,
  taoistGatheringTable,
} from '../data/taoist_festivals';
import type { AlmanacLunarDate } from './almanac_lunar_date';

export interface TaoistFestival {
  name: string;
  remark?: string;
}

const SOLSTICE_FESTIVALS: Readonly<Record<string, string>> = {
  冬至: '元始天尊圣诞',
  夏至: '灵宝天尊圣诞',
};
const HIDDEN_EARTH_BRANCHES = '未戌辰寅午子酉申巳亥卯丑'; // 暗戊, by lunar month

/** A day in the Taoist calendar (道历). */
export class DaoliDay {
  constructor(readonly date: AlmanacLunarDate) {}

  get year() {
    return this.date.year + 2697;
  }

  get text() {
    return this.date.textInYear(this.year);
  }

  get festivals(): TaoistFestival[] {
    const term = this.date.termToday;
    const names = [
      ...(taoistFestivalTable[this.date.festivalKey] ?? []),
      SOLSTICE_FESTIVALS[term],
      taoistEightNodeTable[term],
      taoistGatheringTable[this.date.dayPillar.name],
    ];
    return names.filter(Boolean).map((name) => ({ name, remark: taoistFestivalRemarks[name] }));
  }

  /** 三会日 */
  get isSanhuiDay() {
    return this.isOneOf('1-7', '7-7', '10-15');
  }

  /** 三元日 */
  get isSanyuanDay() {
    return this.isOneOf('1-15', '7-15', '10-15');
  }

  /** 八节日 */
  get isBajieDay() {
    return this.date.termToday in taoistEightNodeTable;
  }

  /** 五腊日 */
  get isWulaDay() {
    return this.isOneOf('1-1', '5-5', '7-7', '10-1', '12-8');
  }

  /** 八会日 */
  get isBahuiDay() {
    return this.date.dayPillar.name in taoistGatheringTable;
  }

  /** 天赦日: one day pillar in each season. */
  get isTianshe() {
    const monthsSinceSpring = this.date.monthPillarByDay.branch.step(-2).index;
    return (
      this.date.dayPillar.name ===
      ['戊寅', '甲午', '戊申', '甲子'][Math.floor(monthsSinceSpring / 3)]
    );
  }

  /** 明戊 */
  get isMingwuDay() {
    return this.date.dayPillar.stem.name === '戊';
  }

  /** 暗戊 */
  get isAnwuDay() {
    return this.date.dayPillar.branch.name === HIDDEN_EARTH_BRANCHES[Math.abs(this.date.month) - 1];
  }

  get isWuDay() {
    return this.isMingwuDay || this.isAnwuDay;
  }

  private isOneOf(...days: string[]) {
    return days.includes(this.date.festivalKey);
  }
}

/** 天腊之辰[天腊，此日五帝会于东方九炁青天] */
export const taoistFestivalText = ({ name, remark }: TaoistFestival) =>
  remark ? `${name}[${remark}]` : name;
