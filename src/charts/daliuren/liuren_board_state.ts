import { observe } from '../../app/observe';
import { mod } from '../../calendar_core/core/numbers';

/** Rotation of the dipper in radians for each branch at the top, from 子 on. */
const DIPPER_ANGLES = [3.3, 2.8, 2.2, 1.7, 1.3, 0.7, 0.2, -0.3, -0.9, -1.3, -1.8, -2.4];

/**
 * State of the diviner's board: two plates with the twelve branches, and the dipper on the upper
 * one, which is turned until the month general (月将, the branch of the sun's position) is over the
 * hour.
 */
export class LiurenBoardState {
  /** The branches that the user selected; 子 is 0. */
  general = 0;
  hour = 0;
  /**
   * The branch at the top, initially 午. It continues past 亥 and 子, so that the plate turns the
   * short way.
   */
  turn = 6;

  constructor() {
    observe(this);
  }

  get top() {
    return mod(this.turn, 12);
  }

  get dipperAngle() {
    return DIPPER_ANGLES[this.top] - 2 * Math.PI * Math.floor(this.turn / 12);
  }

  setGeneral(general: number) {
    this.general = general;
    this.turnPlate();
  }

  setHour(hour: number) {
    this.hour = hour;
    this.turnPlate();
  }

  private turnPlate() {
    const steps = mod(this.general - this.hour + 6 - this.turn, 12);
    this.turn += steps > 6 ? steps - 12 : steps;
  }
}
