import { makeAutoObservable } from 'mobx';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import type { LiuyaoChartData } from './engine/chart_data';

export class LiuyaoChartState {
  /** Whether the text speaks of the changed hexagram. */
  showsChanged = false;
  readonly time: LocalDateTime;

  constructor(readonly chart: LiuyaoChartData) {
    this.time = LocalDateTime.parse(chart.qiGuaTime!);
    makeAutoObservable(this, { chart: false, time: false }, { autoBind: true });
  }

  get shown() {
    return (this.showsChanged && this.chart.bianGua) || this.chart.zhuGua;
  }

  show(changed: boolean) {
    this.showsChanged = changed;
  }
}
