import { observer } from 'mobx-react-lite';
import { Card } from '../../app/ui/card';
import { ToggleGroup } from '../../app/ui/toggles';
import { isWide } from '../../app/ui/use_layout';
import { SolarTerm } from '../../calendar_core/core/solar_term';
import type { ChartViewProps } from '../chart_page/chart_method';
import { ChartPanes } from '../components/chart_panes';
import { FactColumns } from '../components/fact_columns';
import { DateHeaderBlock, OwnerMethodMatterBlock } from '../components/header_blocks';
import { HexagramText } from '../components/hexagram_text';
import { ShenshaLine } from '../components/shensha_line';
import { LiuyaoBoard } from './board';
import type { LiuyaoChartState } from './chart_state';
import styles from './chart_view.module.css';

export const LiuyaoChartView = observer(function LiuyaoChartView(
  props: ChartViewProps<LiuyaoChartState>,
) {
  const { state, settings, layout } = props;
  const { guestInfo, questionData, qiGuaMethod } = state.chart;
  const wide = isWide(layout);
  const terms = <TermsCard state={state} short={!wide} />;
  const termsFirst = !wide && settings.isOn('liuyao_show_cegui_shensha_at_top');
  return (
    <ChartPanes
      split={[11, 9]}
      head={
        <>
          <DateHeaderBlock time={state.time} />
          <OwnerMethodMatterBlock
            owner={guestInfo}
            method={qiGuaMethod ?? '时间起卦'}
            matter={questionData}
          />
          {termsFirst && terms}
        </>
      }
      board={<LiuyaoBoard state={state} />}
      text={!termsFirst && terms}
      details={<TextCard state={state} />}
    />
  );
});

const TINTS = ['#4caf50', '#9c27b0', '#ff9800'];

/** Facts about the cast hexagram and its day as a whole. */
function TermsCard({ state: { chart, time }, short }: { state: LiuyaoChartState; short: boolean }) {
  const { GuaShen, ShiShen } = chart.zhuGua;
  return (
    <Card className={styles.terms}>
      <FactColumns
        facts={{ 节气: SolarTerm.inForceAt(time).name, 卦身: GuaShen, 世身: ShiShen }}
        tints={TINTS}
      />
      <ShenshaLine time={time} short={short} />
    </Card>
  );
}

const TextCard = observer(function TextCard({ state }: { state: LiuyaoChartState }) {
  const { zhuGua, bianGua } = state.chart;
  const { Name, Houses, Type, YaoCi } = state.shown;
  const choice = bianGua && (
    <ToggleGroup
      label="卦辞"
      options={[zhuGua.Name, bianGua.Name]}
      value={Name}
      onChange={(name) => state.show(name === bianGua.Name)}
    />
  );
  return <HexagramText choice={choice} title={`${Name}（${Houses} · ${Type}）`} text={YaoCi} />;
});
