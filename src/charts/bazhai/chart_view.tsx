import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import type { ChartViewProps } from '../common/chart_method';
import { DateHeaderBlock, OwnerMethodMatterBlock } from '../common/header_blocks';
import type { BazhaiPageState } from './chart_state';
import styles from './chart_view.module.css';
import { PALACE_DIRECTIONS, PALACE_TRIGRAMS } from './engine';

export const BazhaiPage = observer(function BazhaiPage({ state }: ChartViewProps<BazhaiPageState>) {
  const { input, chart, description } = state;
  const { life, house } = chart;
  const meaning = useRef<HTMLElement>(null);
  const select = (palace: number) => {
    state.select(palace);
    requestAnimationFrame(() => meaning.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }));
  };
  return (
    <div className={styles.page}>
      <div className={styles.head}>
        <DateHeaderBlock time={input.time} rule="same day" />
        <OwnerMethodMatterBlock owner={input.owner} method={state.method} matter={input.matter} />
      </div>
      <PalaceGrid state={state} onSelect={select} />
      <div className={styles.foot}>
        <div className={styles.guas}>
          <span data-kind="life">命卦：{life ? `${life.name}（${life.group}）` : '待计算'}</span>
          <span data-kind="house">宅卦：{house ? `${house.name}（${house.group}）` : '待计算'}</span>
        </div>
        <section ref={meaning} className={styles.description} data-luck={description.luck} aria-live="polite">
          <h2>{description.title}</h2>
          <p>{description.text}</p>
        </section>
      </div>
    </div>
  );
});

/** The house from above with south at the top. */
const PalaceGrid = observer(function PalaceGrid(props: { state: BazhaiPageState; onSelect: (palace: number) => void }) {
  const { state, onSelect } = props;
  const { house } = state.chart;
  return (
    <div className={styles.board}>
      <div className={styles.grid}>
        {PALACE_DIRECTIONS.map((direction, i) => {
          const star = house?.stars[i];
          return (
            <button key={direction} type="button" className={styles.palace} onClick={() => onSelect(i)}>
              <small>{direction}</small>
              <b data-luck={star?.luck}>{star?.name ?? house?.name}</b>
              <small>{PALACE_TRIGRAMS[i]}</small>
            </button>
          );
        })}
      </div>
    </div>
  );
});
