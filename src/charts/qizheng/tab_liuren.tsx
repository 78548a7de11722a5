import { observer } from 'mobx-react-lite';
import type { QizhengChartState } from './chart_state';
import styles from './tabs.module.css';

/** The four lessons and three transmissions of the chart's 六壬 plate. */
export const LiurenTab = observer(function LiurenTab({ state }: { state: QizhengChartState }) {
  const { liuren } = state.chart;
  if (!liuren) return <p className={styles.nothing}>六壬数据不可用</p>;
  return (
    <>
      <h3 className={styles.title}>四课</h3>
      <div className={styles.lessons}>
        {liuren.lessons.map(({ general, upper, lower }, i) => (
          <span key={i}>
            <i>{general}</i>
            <b>{upper}</b>
            <span>{lower}</span>
          </span>
        ))}
      </div>
      <h3 className={styles.title}>三传</h3>
      <ol className={styles.transmissions}>
        {liuren.transmissions.map(({ relative, stem, branch, general }, i) => (
          <li key={i}>
            <span data-relation={relative}>{relative}</span>
            <span>{stem}</span>
            <b>{branch}</b>
            <i>{general}</i>
            <small>{'初中末'[i]}</small>
          </li>
        ))}
      </ol>
    </>
  );
});
