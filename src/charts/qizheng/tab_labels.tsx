import { observer } from 'mobx-react-lite';
import { Button } from '../../app/ui/button';
import type { QizhengChartState } from './chart_state';
import { starLabelRows } from './engine/star_labels';
import { BODIES } from './engine/tables';
import styles from './tabs.module.css';

/** 化曜: the labels of each body, or the bodies of each label. */
export const LabelsTab = observer(function LabelsTab({ state }: { state: QizhengChartState }) {
  const { chart, isComparing, listsByLabel, toggleLabelOrder } = state;
  return (
    <>
      <header className={styles.head}>
        <h3 className={styles.title}>天星化曜</h3>
        <Button variant="text" aria-pressed={listsByLabel} onClick={toggleLabelOrder}>
          {listsByLabel ? '按星曜排列' : '按化曜排列'}
        </Button>
      </header>
      {listsByLabel ? (
        <ul className={styles.chips}>
          {starLabelRows(chart).map(([label, natal, passing]) => (
            <li key={label}>
              {isComparing ? `${label} ${natal}—${passing}` : `${label} ${natal}`}
            </li>
          ))}
        </ul>
      ) : (
        <BodyLabels labels={chart.birth.labels} />
      )}
      {isComparing && !listsByLabel && (
        <>
          <h3 className={styles.title} data-second>
            流年化曜
          </h3>
          <BodyLabels labels={chart.second.labels} prefix="流" />
        </>
      )}
    </>
  );
});

const BodyLabels = ({
  labels,
  prefix = '',
}: {
  labels: readonly (readonly string[])[];
  prefix?: string;
}) => (
  <dl className={styles.bodies} data-second={prefix ? true : undefined}>
    {BODIES.map(
      (body, i) =>
        labels[i].length > 0 && (
          <div key={body}>
            <dt>
              {prefix}
              {body}
            </dt>
            <dd>
              {labels[i].map((label) => (
                <span key={label}>{label}</span>
              ))}
            </dd>
          </div>
        ),
    )}
  </dl>
);
