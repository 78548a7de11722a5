import { mod } from '../../../calendar_core/core/numbers';
import type { QizhengChart } from '../engine/chart';
import { toPalaceRing } from '../engine/chart_system';
import { heavenPlateTurnsByMinute } from '../engine/life_body';
import { sumWidths } from '../engine/ring_places';
import { branchAt, branchIndex, MANSIONS, PALACES } from '../engine/tables';

/**
 * A part of a ring. Angles are in degrees, clockwise from the right; `to` is the border that time
 * reaches last.
 */
export interface Sector {
  from: number;
  to: number;
  width: number;
  center: number;
}

const sectorOf = (from: number, width: number): Sector => ({
  from,
  to: from + width,
  width,
  center: from + width / 2,
});
const turned = ({ from, width }: Sector, turn: number) => sectorOf(from + turn, width);

const MAO = 3;

/**
 * Geometry of a chart's wheel, for painting and for gestures. Mansions and palaces run
 * counterclockwise, ages clockwise.
 */
export class WheelFrame {
  /** Rotation of the layout in degrees: 子午上下 or 午未左右. */
  readonly layoutTurn: number;
  /** Years that each palace rules, from 命宫 on. */
  readonly limitYears: readonly number[];
  private readonly palaces: readonly Sector[];
  private readonly isRenDun: boolean;
  private readonly lifeBranch: number;

  constructor(private readonly chart: QizhengChart) {
    const { settings, system, life, limits } = chart;
    this.layoutTurn = settings.layoutDirection === '子午上下' ? 15 : 0;
    this.isRenDun = settings.theme === '壬遁七政';
    this.lifeBranch = branchIndex(life.palace);
    this.palaces = partsAgainstClock(30 + this.layoutTurn, system.palaceWidths);
    const [first, ...others] = limits.lengths;
    this.limitYears = [
      settings.ageMode === '农历虚岁' ? first - limits.birthYearFraction : first,
      ...others,
    ];
  }

  /** Returns the angle of a body by its longitude. */
  body(longitude: number) {
    return 30 + this.layoutTurn - toPalaceRing(this.chart.system, longitude);
  }

  /** Returns the angle of a point in degrees of the chart's own wheel, such as 命度. */
  point(degree: number) {
    return 30 + this.layoutTurn + this.chart.system.palaceShift - degree;
  }

  /** From 壁 on. */
  get mansions() {
    const { mansionShift, mansionWidths } = this.chart.system;
    return partsAgainstClock(30 + this.layoutTurn + mansionShift, mansionWidths).map(
      (sector, i) => ({
        ...sector,
        name: MANSIONS[i],
      }),
    );
  }

  /** Returns the sector of a branch, 0 for 子. */
  sector(branch: number): Sector {
    return this.palaces[PALACES.indexOf(branchAt(branch))];
  }

  /** Returns the sector of a palace, 0 for 命宫. */
  palace(place: number): Sector {
    return this.sector(this.lifeBranch - place);
  }

  /** Returns the branch whose sector is at an angle. */
  branchAt(angle: number): number {
    const place = this.palaces.findIndex(({ from, width }) => mod(angle - from, 360) < width);
    return branchIndex(PALACES[place]);
  }

  /** Degrees by which 命宫 is turned to 卯. */
  get turnToMao() {
    return this.sector(MAO).center - this.palace(0).center;
  }

  /**
   * Rotation of the heaven plate in degrees, which puts the sun over its hour: by whole palaces, or
   * by the minute.
   */
  get heavenTurn() {
    const { settings, birth, system } = this.chart;
    if (!heavenPlateTurnsByMinute(settings)) return this.turnToMao;
    return toPalaceRing(system, birth.bodies[0].longitude) + 45 + 15 * birth.hours;
  }

  /** Returns the sector of a limit, 0 for the first one. */
  limit(place: number): Sector {
    const sector = this.sector(this.lifeBranch + place);
    if (!this.isRenDun) return sector;
    const width = place === 0 ? this.chart.life.palaceDegree : sector.width;
    return turned(sectorOf(sector.to - width, width), this.turnToMao);
  }

  /** Returns the angle at which a limit's palace begins. */
  limitBorder(place: number): number {
    return this.sector(this.lifeBranch + place).from + (this.isRenDun ? this.turnToMao : 0);
  }

  /** Returns the angle of the limits `years` after birth. After the last one they start over. */
  ageAngle(years: number): number {
    const life = sumWidths(this.limitYears, 0, 12);
    let rest = years > life ? years % life : years;
    for (const [place, length] of this.limitYears.entries()) {
      const { from, width } = this.limit(place);
      if (rest < length || place === 11) return from + (rest / length) * width;
      rest -= length;
    }
    return 0;
  }

  /** Returns the years after the birth at which the limits reach an angle. */
  ageAt(angle: number): number {
    let before = 0;
    for (const [place, length] of this.limitYears.entries()) {
      const { from, width } = this.limit(place);
      const covered = mod(angle - from, 360);
      if (covered < width) return before + (covered / width) * length;
      before += length;
    }
    return 0;
  }
}

/** Returns adjacent sectors that run counterclockwise from an angle. */
function partsAgainstClock(start: number, widths: readonly number[]): Sector[] {
  let from = start;
  return widths.map((width) => {
    from -= width;
    return sectorOf(from, width);
  });
}
