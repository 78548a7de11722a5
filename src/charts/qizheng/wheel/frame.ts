import { mod } from '../../../calendar_core/core/numbers';
import type { QizhengChartMap } from '../engine/chart_map';
import type { QizhengSettings } from '../engine/settings';
import { branchAt, branchIndex, MANSIONS, PALACES } from '../engine/tables';

/** A part of a ring. Angles run clockwise from the right, in degrees; `to` is the border that time reaches last. */
export interface Sector {
  from: number;
  to: number;
  width: number;
  centre: number;
}

const sectorOf = (from: number, width: number): Sector => ({ from, to: from + width, width, centre: from + width / 2 });

/** How many years each palace rules, from 命宫 on; the first one depends on the birth. */
const YEARS_OF_LIMITS = [10, 11, 15, 8, 7, 11, 4.5, 4.5, 4.5, 5, 5];

/**
 * Where everything stands on the wheels of a chart; painters and fingers both ask here. The mansions and palaces follow
 * one another against the clock, the ages with it.
 */
export class WheelFrame {
  private readonly turn: number;
  private readonly palaces: readonly Sector[];

  constructor(
    private readonly map: QizhengChartMap,
    private readonly settings: QizhengSettings,
  ) {
    this.turn = settings.layoutDirection === 1 ? 15 : 0;
    this.palaces = against(30 + this.turn, map.qzcs.ggong);
  }

  /** A body of the sky by its longitude. */
  body(longitude: number) {
    const { k, e } = this.map.qzcs;
    return 30 + this.turn - k - e - longitude;
  }

  /** A point that the chart gives in degrees of its own wheel, such as 命度. */
  point(degree: number) {
    return 30 + this.turn + this.map.qzcs.k - degree;
  }

  /** From 壁 on. */
  get mansions() {
    const { f, xd } = this.map.qzcs;
    return against(30 + this.turn + f, xd).map((sector, i) => ({ ...sector, name: MANSIONS[i] }));
  }

  /** The palace on a branch, 子 being 0. */
  sector(branch: number): Sector {
    return this.palaces[PALACES.indexOf(branchAt(branch))];
  }

  /** The branch whose palace is drawn at an angle. */
  branchAt(angle: number): number {
    const place = this.palaces.findIndex(({ from, width }) => mod(angle - from, 360) < width);
    return branchIndex(PALACES[place]);
  }

  /** Where the limits stand so many years after the birth. */
  ageAngle(years: number): number {
    let rest = years;
    for (const [i, length] of this.limitYears.entries()) {
      const { from, width } = this.sector(this.map.mingdu.mgs + i);
      if (rest < length || i === 11) return from + (rest / length) * width;
      rest -= length;
    }
    return 0;
  }

  /** The years after the birth that an angle stands for. */
  ageAt(angle: number): number {
    const palace = mod(this.branchAt(angle) - this.map.mingdu.mgs, 12);
    const { from, width } = this.sector(this.map.mingdu.mgs + palace);
    const years = this.limitYears;
    const before = years.slice(0, palace).reduce((sum, length) => sum + length, 0);
    return before + (mod(angle - from, 360) / width) * years[palace];
  }

  private get limitYears() {
    const { chuxian, yi } = this.map.xian;
    return [this.settings.ageMode === 0 ? chuxian - yi : chuxian, ...YEARS_OF_LIMITS];
  }
}

/** Parts that follow one another against the clock, beginning at an angle. */
function against(start: number, widths: readonly number[]): Sector[] {
  let from = start;
  return widths.map((width) => {
    from -= width;
    return sectorOf(from, width);
  });
}
