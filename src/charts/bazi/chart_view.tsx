import { observer } from 'mobx-react-lite';
import { isWide } from '../../app/ui/use_layout';
import { genderStyle } from '../../people/person_badges';
import type { ChartViewProps } from '../chart_page/chart_method';
import { smallElementColor } from '../components/element_color';
import { PillarsCard, StagesAndShenshaCard } from './board';
import type { BaziChartState } from './chart_state';
import styles from './chart_view.module.css';
import { LuckStrips } from './luck_strips';

type BaziChartViewProps = Pick<ChartViewProps<BaziChartState>, 'state' | 'layout'>;

/**
 * Shows one column on phones. In a wide window the board is beside the person and the luck periods.
 */
export const BaziChartView = observer(function BaziChartView({
  state,
  layout,
}: BaziChartViewProps) {
  if (isWide(layout)) {
    return (
      <div className={styles.columns}>
        <div className={styles.column}>
          <PillarsCard state={state} />
          <StagesAndShenshaCard state={state} />
        </div>
        <div className={styles.column}>
          <HeaderCard state={state} />
          <LuckStartCard state={state} />
          <LuckStrips state={state} />
        </div>
      </div>
    );
  }
  return (
    <div className={styles.column}>
      <div className={styles.top} data-pinned={state.pinTopSections || undefined}>
        <HeaderCard state={state} />
        <PillarsCard state={state} pinnable />
      </div>
      <StagesAndShenshaCard state={state} />
      <LuckStartCard state={state} />
      <LuckStrips state={state} />
    </div>
  );
});

const HeaderCard = observer(function HeaderCard({ state }: { state: BaziChartState }) {
  const { owner, privacyMasked, showTaiMingShen } = state;
  const { branch } = state.chart.pillars.yearPillar;
  return (
    <section className={styles.header}>
      <h2>{privacyMasked ? '***' : owner.name}</h2>
      <span className={styles.switches}>
        <button
          type="button"
          aria-pressed={privacyMasked}
          title="隐去姓名和出生时间"
          onClick={() => state.toggle('privacyMasked')}
        >
          {privacyMasked ? '显' : '隐'}
        </button>
        <button
          type="button"
          data-kind="palaces"
          aria-pressed={showTaiMingShen}
          onClick={() => state.toggle('showTaiMingShen')}
        >
          胎命身
        </button>
      </span>
      <p>{privacyMasked ? '*'.repeat(19) : state.gregorianText}</p>
      <span className={styles.mark} style={genderStyle(owner.gender)}>
        {owner.gender}
      </span>
      <p>{privacyMasked ? '*'.repeat(13) : state.lunarText}</p>
      <span className={styles.mark} style={{ '--tone': smallElementColor(branch.element) }}>
        {privacyMasked ? '***' : branch.zodiac}
      </span>
    </section>
  );
});

const LuckStartCard = observer(function LuckStartCard({ state }: { state: BaziChartState }) {
  return (
    <section className={styles.luckStart}>
      <p>{state.luckStartText}</p>
      <span data-kind="age">{`${state.year.age}岁`}</span>
      <p>{state.luckChangeText}</p>
      <span>{`司令：${state.chart.commandingStem.stem.name}`}</span>
    </section>
  );
});
