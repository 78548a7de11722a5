import { isObject } from '../../app/json';
import { isWide } from '../../app/ui/use_layout';
import { isSameBirthChart, ownerOfRecord, ownerParams, someOwner, UNNAMED } from '../forms/chart_owner';
import { shownAt } from '../frame/ai_prompt';
import { chartMethod } from '../frame/chart_method';
import { ShuShuType } from '../records/shu_shu_type';
import { qizhengPrompt } from './ai_prompt';
import { QizhengChartState, type QizhengInput } from './chart_state';
import { QizhengChartView } from './chart_view';
import { QizhengInputPage } from './input_page';
import { openSettingsPage } from './settings_view';
import { settingsToPublish } from './stored_settings';
import { drawWheel } from './wheel/draw_wheel';

export const qizhengMethod = chartMethod({
  kind: ShuShuType.qiZhengSiYu,
  title: '七政四余',
  InputPage: QizhengInputPage,
  prepare: drawSomeChart,
  // The chart follows the dials and the settings, so the state computes it.
  cast: (owner: QizhengInput) => owner,
  createState: (owner) => new QizhengChartState(owner),
  ChartView: QizhengChartView,
  momentOf: (state) => state.dialMoment,
  aiPrompt: qizhengPrompt,

  toRecord: recordOf,
  toShownRecord(state) {
    const { params, ...record } = recordOf(state);
    return { ...record, params: { ...params, ...(state.flow && shownAt(state.secondMoment)) } };
  },
  fromRecord(record) {
    const { rules } = record.paiPanParams;
    return { input: { ...ownerOfRecord(record), ...(isObject(rules) && { rules }) } };
  },
  // The place makes the chart, but one that wasn't known may become known.
  isSameChart: (saved, cast) =>
    isSameBirthChart(saved, cast) &&
    (saved.latitude == null || (saved.latitude === cast.latitude && saved.longitude === cast.longitude)),

  leavesAfterSaving: true,
  openSettings: (state, layout) => (isWide(layout) ? state.toggleSettings() : openSettingsPage(state.settingsStore)),
  rulesToPublish: settingsToPublish,
  texts: { saved: '七政四余保存成功', duplicate: '七政四余保存成功', failed: '保存失败，请重试' },
});

function recordOf({ owner, birthMoment, settingsStore }: QizhengChartState) {
  return {
    owner: owner.name === UNNAMED ? undefined : owner.name,
    time: birthMoment,
    params: {
      ...ownerParams({ ...owner, birthTime: birthMoment }),
      city: owner.city ?? null,
      chartType: 'QiZhengSiYu',
      ...(owner.rules && { rules: settingsToPublish(settingsStore) }),
    },
  };
}

function drawSomeChart() {
  const owner = someOwner();
  const state = new QizhengChartState(owner);
  if (!state.failure) drawWheel({ chart: state.result, owner, flow: false, dark: false });
}
