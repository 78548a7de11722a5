import { observer } from 'mobx-react-lite';
import { Icon } from '../../app/ui/icon';
import type { QizhengChartState } from './chart_state';
import styles from './tabs.module.css';

/** 星格: the favorable and unfavorable patterns of the stars. */
export const PatternsTab = observer(function PatternsTab({ state }: { state: QizhengChartState }) {
  const { favorable, unfavorable } = state.chart.patterns;
  return (
    <>
      <h3 className={styles.title}>政余星格</h3>
      {favorable.length + unfavorable.length > 0 ? (
        <>
          <Patterns title="喜格" names={favorable} tone="good" />
          <Patterns title="忌格" names={unfavorable} tone="bad" />
        </>
      ) : (
        <p className={styles.nothing}>暂无星格信息</p>
      )}
    </>
  );
});

const Patterns = ({
  title,
  names,
  tone,
}: {
  title: string;
  names: readonly string[];
  tone: 'good' | 'bad';
}) => (
  <section className={styles.patterns} style={{ '--tone': `var(--${tone})` }}>
    <h4>
      <Icon name={tone === 'good' ? 'star' : 'warning'} size={16} />
      {title}
    </h4>
    {names.length > 0 ? (
      <ul>
        {names.map((name, i) => (
          <li key={i}>{name}</li>
        ))}
      </ul>
    ) : (
      <p className={styles.nothing}>暂无{title}</p>
    )}
  </section>
);
