import { observer } from 'mobx-react-lite';
import { useDeferredValue } from 'react';
import { Card } from '../../app/ui/card';
import { EmptyState } from '../../app/ui/status';
import { tabListProps, tabProps } from '../../app/ui/tabs';
import { isWide } from '../../app/ui/use_layout';
import type { ChartViewProps } from '../chart_page/chart_method';
import { ChartPanes } from '../components/chart_panes';
import { QizhengBoard } from './board';
import type { QizhengChartState, QizhengTab } from './chart_state';
import styles from './chart_view.module.css';
import { MomentControls } from './moment_controls';
import { SettingsPanel } from './settings_view';
import { LabelsTab } from './tab_labels';
import { LiurenTab } from './tab_liuren';
import { PatternsTab } from './tab_patterns';
import { PillarsTab } from './tab_pillars';
import { PositionsTab } from './tab_positions';

/** The wheel, with the controls of its moments and the result tabs below or beside it. */
export const QizhengChartView = observer(function QizhengChartView(
  props: ChartViewProps<QizhengChartState>,
) {
  const { state, layout } = props;
  const { castingError } = state;
  // Renders the wheel first, the results after it.
  const showsResults = useDeferredValue(true, false);
  return (
    <ChartPanes
      square
      board={
        castingError ? (
          <EmptyState icon="warning" title="排盘失败" text={castingError} />
        ) : (
          <QizhengBoard state={state} />
        )
      }
      text={
        isWide(layout) && state.settingsShown ? (
          <SettingsPanel state={state} />
        ) : (
          <>
            <MomentControls state={state} />
            {!castingError && showsResults && <ResultTabs state={state} />}
          </>
        )
      }
    />
  );
});

const TAB_VIEWS: Record<QizhengTab, (props: { state: QizhengChartState }) => React.ReactNode> = {
  四柱: PillarsTab,
  化曜: LabelsTab,
  相位: PositionsTab,
  星格: PatternsTab,
  六壬: LiurenTab,
};

const ResultTabs = observer(function ResultTabs({ state }: { state: QizhengChartState }) {
  const { tab, tabs, selectTab } = state;
  const TabView = TAB_VIEWS[tab];
  return (
    <Card>
      <div {...tabListProps()} className={styles.tabs}>
        {tabs.map((name) => (
          <button key={name} {...tabProps(name === tab)} onClick={() => selectTab(name)}>
            {name}
          </button>
        ))}
      </div>
      <div role="tabpanel" aria-label={tab}>
        <TabView state={state} />
      </div>
    </Card>
  );
});
