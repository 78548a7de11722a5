import { observe } from '../../app/observe';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import type { DisplaySettings } from '../chart_page/display_settings';
import type { LiuyaoChartData } from './engine/chart_data';

export class LiuyaoChartState {
  /** Whether the text of the changed hexagram is shown. */
  showsChanged = false;

  constructor(
    readonly chart: LiuyaoChartData,
    readonly time: LocalDateTime,
    private readonly settings: DisplaySettings,
  ) {
    observe(this);
  }

  /** 双伏神: a second hidden line is shown beside the first. */
  get showsTwoHidden() {
    return this.settings.isOn('show_shuangfushen');
  }

  get shown() {
    return (this.showsChanged && this.chart.bianGua) || this.chart.zhuGua;
  }

  show(changed: boolean) {
    this.showsChanged = changed;
  }
}
