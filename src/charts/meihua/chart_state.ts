import { observe } from '../../app/observe';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import type { MeihuaPromptContext } from './engine/cast';

/** The relations of the five hexagrams to the cast one. */
export const HEXAGRAM_KINDS = ['本', '互', '变', '错', '综'] as const;

export class MeihuaChartState {
  /** Index of the hexagram whose text is shown. */
  selected = 0;

  constructor(
    readonly chart: MeihuaPromptContext,
    readonly time: LocalDateTime,
  ) {
    observe(this);
  }

  get shown() {
    return this.chart.guaList[this.selected];
  }

  select(index: number) {
    this.selected = index;
  }
}
