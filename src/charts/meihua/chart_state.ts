import { observe } from '../../app/observe';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import type { MeihuaPromptContext } from './engine/cast';

/** What each of the five hexagrams is to the cast one. */
export const HEXAGRAM_KINDS = ['本', '互', '变', '错', '综'] as const;

export class MeihuaChartState {
  /** The hexagram that the text speaks of. */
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
