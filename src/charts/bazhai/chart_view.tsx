import { observer } from 'mobx-react-lite';
import type { Luck } from '../../calendar_core/almanac/day_attributes';
import type { ChartViewProps } from '../chart_page/chart_method';
import { ChartPanes } from '../components/chart_panes';
import { DateHeaderBlock, OwnerMethodMatterBlock } from '../components/header_blocks';
import { NinePalaces } from '../components/nine_palaces';
import { IN_INITIAL_VIEW } from '../components/scroll_into_view';
import type { BazhaiPageState } from './chart_state';
import styles from './chart_view.module.css';
import { PALACE_DIRECTIONS, PALACE_TRIGRAMS } from './engine/cast';

export const BazhaiPage = observer(function BazhaiPage({ state }: ChartViewProps<BazhaiPageState>) {
  const { input, chart, description } = state;
  const { life, house } = chart;
  return (
    <ChartPanes
      square
      head={
        <>
          <DateHeaderBlock time={input.time} rule="same day" />
          <OwnerMethodMatterBlock owner={input.owner} method={state.method} matter={input.matter} />
        </>
      }
      board={<HouseBoard state={state} />}
      text={
        <div className={styles.guas} {...IN_INITIAL_VIEW}>
          <span data-kind="life">命卦：{life ? `${life.name}（${life.group}）` : '待计算'}</span>
          <span data-kind="house">
            宅卦：{house ? `${house.name}（${house.group}）` : '待计算'}
          </span>
        </div>
      }
      details={
        <section className={styles.description} data-luck={description.luck} aria-live="polite">
          <h2>{description.title}</h2>
          <p>{description.text}</p>
        </section>
      }
    />
  );
});

/** The house seen from above, with south at the top. */
const HouseBoard = observer(function HouseBoard({ state }: { state: BazhaiPageState }) {
  const { house } = state.chart;
  const palaces = PALACE_DIRECTIONS.map((direction, i) => {
    const star = house?.stars[i];
    const face = {
      direction,
      star: star?.name ?? house?.name,
      luck: star?.luck,
      trigram: PALACE_TRIGRAMS[i],
    };
    const labels = star
      ? [direction, `${star.name}（${star.luck}）`, face.trigram]
      : [direction, house?.name];
    return { name: labels.filter(Boolean).join('，'), content: <PalaceFace {...face} /> };
  });
  return <NinePalaces palaces={palaces} selected={state.selectedPalace} onSelect={state.select} />;
});

function PalaceFace(props: { direction: string; star?: string; luck?: Luck; trigram: string }) {
  const { direction, star, luck, trigram } = props;
  return (
    <span className={styles.palace}>
      <small>{direction}</small>
      <b data-luck={luck}>{star}</b>
      <small>{trigram}</small>
    </span>
  );
}
