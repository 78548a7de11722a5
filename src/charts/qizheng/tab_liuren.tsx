import { observer } from 'mobx-react-lite';
import type { QizhengChartState } from './chart_state';
import styles from './tabs.module.css';

/** The four lessons and three transmissions of the 六壬 plate that the chart turns on. */
export const LiurenTab = observer(function LiurenTab({ state }: { state: QizhengChartState }) {
  const { liuren } = state.chart;
  if (!liuren) return <p className={styles.nothing}>六壬数据不可用</p>;
  const { liurenHtml: generals, four, three, three_gan, three_relation, three_helper } = liuren;
  const [uppers, lowers] = four;
  return (
    <>
      <h3 className={styles.title}>四课</h3>
      <div className={styles.lessons}>
        {[...uppers].map((upper, i) => (
          <span key={i}>
            <i>{generals[i]}</i>
            <b>{upper}</b>
            <span>{lowers[i]}</span>
          </span>
        ))}
      </div>
      <h3 className={styles.title}>三传</h3>
      <ol className={styles.transmissions}>
        {three.map((branch, i) => (
          <li key={i}>
            <span data-relation={three_relation[i]}>{three_relation[i]}</span>
            <span>{three_gan[i]}</span>
            <b>{branch}</b>
            <i>{three_helper[i]}</i>
            <small>{'初中末'[i]}</small>
          </li>
        ))}
      </ol>
    </>
  );
});
