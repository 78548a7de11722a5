import { isWide } from '../../app/ui/use_layout';
import { chartMethod } from '../common/chart_method';
import { type ChartOwner, ownerOfRecord, ownerParams, UNNAMED } from '../common/owner_section';
import { ShuShuType } from '../records/shu_shu_type';
import { qizhengPrompt } from './ai_prompt';
import { QizhengChartState } from './chart_state';
import { QizhengChartView } from './chart_view';
import { QizhengInputPage } from './input_page';
import { openSettingsPage } from './settings_view';

export const qizhengMethod = chartMethod({
  kind: ShuShuType.qiZhengSiYu,
  title: '七政四余',
  InputPage: QizhengInputPage,
  // The chart follows the dials and the settings, so the state computes it.
  cast: (owner: ChartOwner) => owner,
  createState: (owner) => new QizhengChartState(owner),
  ChartView: QizhengChartView,
  momentOf: (state) => state.dialMoment,
  aiPrompt: qizhengPrompt,

  toRecord: ({ owner, birthMoment }) => ({
    owner: owner.name === UNNAMED ? undefined : owner.name,
    time: birthMoment,
    params: {
      ...ownerParams({ ...owner, birthTime: birthMoment }),
      city: owner.city ?? null,
      chartType: 'QiZhengSiYu',
    },
  }),
  fromRecord: (record) => ({ input: ownerOfRecord(record) }),

  openSettings: (state, layout) => (isWide(layout) ? state.toggleSettings() : openSettingsPage()),
  texts: { saved: '七政四余保存成功', duplicate: '七政四余保存成功', failed: '保存失败，请重试' },
});
