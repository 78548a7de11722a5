import { mod } from '../../../calendar_core/core/numbers';
import type { QizhengChart } from '../engine/chart';
import { onPalaceRing } from '../engine/chart_system';
import { turnsByMinutes } from '../engine/life_body';
import { branchAt, branchIndex, clockOf, MANSIONS, PALACES } from '../engine/tables';

/** A part of a ring. Angles run clockwise from the right, in degrees; `to` is the border that time reaches last. */
export interface Sector {
  from: number;
  to: number;
  width: number;
  centre: number;
}

const sectorOf = (from: number, width: number): Sector => ({ from, to: from + width, width, centre: from + width / 2 });
const turned = ({ from, width }: Sector, turn: number) => sectorOf(from + turn, width);

const MAO = 3;

/**
 * Where everything stands on the wheels of a chart; painters and fingers both ask here. The mansions and palaces follow
 * one another against the clock, the ages with it.
 */
export class WheelFrame {
  /** Degrees by which the layout is turned: 子午上下 or 午未左右. */
  readonly layoutTurn: number;
  /** How many years each palace rules, from 命宫 on. */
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
    this.limitYears = [settings.ageMode === '农历虚岁' ? first - limits.birthYearFraction : first, ...others];
  }

  /** A body of the sky by its longitude. */
  body(longitude: number) {
    return 30 + this.layoutTurn - onPalaceRing(this.chart.system, longitude);
  }

  /** A point that the chart gives in degrees of its own wheel, such as 命度. */
  point(degree: number) {
    return 30 + this.layoutTurn + this.chart.system.palaceShift - degree;
  }

  /** From 壁 on. */
  get mansions() {
    const { mansionShift, mansionWidths } = this.chart.system;
    return partsAgainstClock(30 + this.layoutTurn + mansionShift, mansionWidths).map((sector, i) => ({
      ...sector,
      name: MANSIONS[i],
    }));
  }

  /** The part of a branch, 子 being 0. */
  sector(branch: number): Sector {
    return this.palaces[PALACES.indexOf(branchAt(branch))];
  }

  /** The part of one of the twelve palaces, 命宫 being 0. */
  palace(place: number): Sector {
    return this.sector(this.lifeBranch - place);
  }

  /** The branch whose part is drawn at an angle. */
  branchAt(angle: number): number {
    const place = this.palaces.findIndex(({ from, width }) => mod(angle - from, 360) < width);
    return branchIndex(PALACES[place]);
  }

  /** Degrees by which 命宫 is turned to 卯. */
  get turnToMao() {
    return this.sector(MAO).centre - this.palace(0).centre;
  }

  /** Degrees by which the heaven plate is turned, so that the sun stands over its hour: whole palaces, or by the minute. */
  get heavenTurn() {
    const { settings, birth, system } = this.chart;
    if (!turnsByMinutes(settings)) return this.turnToMao;
    const { hour, minute } = clockOf(birth.clock);
    return onPalaceRing(system, birth.bodies[0].longitude) + 45 + 15 * (hour + minute / 60);
  }

  /** The part in which a limit runs, from the first one on. */
  limit(place: number): Sector {
    const sector = this.sector(this.lifeBranch + place);
    if (!this.isRenDun) return sector;
    const width = place === 0 ? this.chart.life.palaceDegree : sector.width;
    return turned(sectorOf(sector.to - width, width), this.turnToMao);
  }

  /** Where the palace of a limit begins. */
  limitBorder(place: number): number {
    return this.sector(this.lifeBranch + place).from + (this.isRenDun ? this.turnToMao : 0);
  }

  /** Where the limits stand so many years after the birth. */
  ageAngle(years: number): number {
    let rest = years;
    for (const [place, length] of this.limitYears.entries()) {
      const { from, width } = this.limit(place);
      if (rest < length || place === 11) return from + (rest / length) * width;
      rest -= length;
    }
    return 0;
  }

  /** The years after the birth that an angle stands for. */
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

/** Parts that follow one another against the clock, beginning at an angle. */
function partsAgainstClock(start: number, widths: readonly number[]): Sector[] {
  let from = start;
  return widths.map((width) => {
    from -= width;
    return sectorOf(from, width);
  });
}
