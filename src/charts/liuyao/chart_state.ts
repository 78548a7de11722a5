import { observe } from '../../app/observe';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import type { LiuyaoChartData } from './engine/chart_data';

export class LiuyaoChartState {
  /** Whether the text speaks of the changed hexagram. */
  showsChanged = false;

  constructor(
    readonly chart: LiuyaoChartData,
    readonly time: LocalDateTime,
  ) {
    observe(this);
  }

  get shown() {
    return (this.showsChanged && this.chart.bianGua) || this.chart.zhuGua;
  }

  show(changed: boolean) {
    this.showsChanged = changed;
  }
}
