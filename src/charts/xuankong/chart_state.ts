import { observe } from '../../app/observe';
import { TIME_SCALES } from '../../calendar_core/almanac/energy';
import { flyStarNumbers, nineStarNumberForScale } from '../../calendar_core/almanac/nine_stars';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { nineStarTable } from '../../calendar_core/data/nine_stars';
import type { XuankongPlate, XuankongRequest } from './engine/plate';
import { doubleStarTexts, starImages } from './engine/star_texts';

export interface XuankongInput extends XuankongRequest {
  time: LocalDateTime;
  owner?: string;
  matter?: string;
  /** 水口在壬; empty in charts without a water exit. */
  waterExit: string;
}

const CENTER = 4;

export const starNumeral = (star: string | number) => nineStarTable[Number(star) - 1].numeral;

export class XuankongChartState {
  selectedPalace = CENTER;
  /** The time whose stars of year, month, day and hour are shown on the board. */
  starTime: LocalDateTime;

  constructor(
    readonly input: XuankongInput,
    readonly plate: XuankongPlate,
  ) {
    this.starTime = input.time;
    observe(this);
  }

  select(palace: number) {
    this.selectedPalace = palace;
  }

  setStarTime(time: LocalDateTime) {
    this.starTime = time;
  }

  resetStarTime() {
    this.starTime = this.input.time;
  }

  /** The stars of year, month, day and hour in each palace. */
  get timeStars(): number[][] {
    const boards = TIME_SCALES.map(({ value }) =>
      flyStarNumbers(nineStarNumberForScale(this.starTime, value)),
    );
    return this.plate.map((_, palace) => boards.map((stars) => stars[palace]));
  }

  get method() {
    const { period, shanXiang, waterExit } = this.input;
    return [period, shanXiang, waterExit].filter(Boolean).join('·');
  }

  /** 下元九运 */
  get period() {
    const [era, star] = this.input.period.split('·');
    return `${era}${star[0]}运`;
  }

  /** The meaning of the stars in the selected palace. */
  get meaning() {
    const { shanXing, xiangXing, yunXing } = this.plate[this.selectedPalace];
    const mountain = starNumeral(shanXing);
    const facing = starNumeral(xiangXing);
    return {
      shanXing,
      xiangXing,
      yunXing,
      pair: doubleStarTexts[`${mountain}_${facing}`],
      images: starImages[yunXing[0]],
    };
  }
}
