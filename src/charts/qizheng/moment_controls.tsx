import { observer } from 'mobx-react-lite';
import { Button, IconButton } from '../../app/ui/button';
import { Card } from '../../app/ui/card';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { pickDateTimeByCalendarSettings } from '../../date_picker/open_date_picker';
import { VisuallyHidden } from '../components/visually_hidden';
import type { QizhengChartState, TimeUnit } from './chart_state';
import styles from './moment_controls.module.css';

type Stepper = readonly [label: string, unit: TimeUnit, steps: number];

const BIRTH_STEPPERS: readonly Stepper[] = [
  ['年', 'year', 1],
  ['月', 'month', 1],
  ['日', 'day', 1],
  ['时', 'hour', 1],
];
const COMPARISON_STEPPERS: readonly Stepper[] = [
  ['十年', 'year', 10],
  ['流年', 'year', 1],
  ['流月', 'month', 1],
  ['流日', 'day', 1],
];

const UNITS: Record<TimeUnit, string> = { year: '年', month: '个月', day: '天', hour: '小时' };
const lengthOf = (unit: TimeUnit, steps: number) => (steps === 10 ? '十' : '一') + UNITS[unit];

/** Selects the birth or the moment that it is compared with, and changes the selected one. */
export const MomentControls = observer(function MomentControls({
  state,
}: {
  state: QizhengChartState;
}) {
  const { isComparing, selectedMoment, stepSelectedMoment, setSelectedMoment } = state;
  const pick = async () => {
    const time = await pickDateTimeByCalendarSettings(
      selectedMoment,
      isComparing ? 'chart' : 'birth',
    );
    if (time) setSelectedMoment(time);
  };
  return (
    <Card className={styles.controls}>
      <div>
        <MomentSwitch state={state} />
        <span aria-live="polite">
          <VisuallyHidden>{selectedMoment.minuteText}</VisuallyHidden>
        </span>
      </div>
      <div className={styles.steppers}>
        {(isComparing ? COMPARISON_STEPPERS : BIRTH_STEPPERS).map(([label, unit, steps]) => (
          <div key={label} className={styles.stepper}>
            <span>{label}</span>
            <IconButton
              icon="minus"
              size={16}
              label={`减${lengthOf(unit, steps)}`}
              onClick={() => stepSelectedMoment(unit, -steps)}
            />
            <IconButton
              icon="add"
              size={16}
              label={`加${lengthOf(unit, steps)}`}
              onClick={() => stepSelectedMoment(unit, steps)}
            />
          </div>
        ))}
      </div>
      <Button icon="calendar" onClick={pick}>
        {isComparing ? '选择流年日期' : '选择出生日期'}
      </Button>
    </Card>
  );
});

const MomentSwitch = observer(function MomentSwitch({ state }: { state: QizhengChartState }) {
  const { birthMoment, secondMoment, isComparing, canCompare, showNatal, startComparison } = state;
  if (!canCompare) return <time className={styles.moment}>{birthMoment.minuteText}</time>;
  return (
    <div className={styles.sides}>
      <Side label="本命" time={birthMoment} selected={!isComparing} onClick={showNatal} />
      <Side
        label="流年"
        time={isComparing ? secondMoment : undefined}
        selected={isComparing}
        onClick={startComparison}
      />
    </div>
  );
});

function Side(props: {
  label: string;
  time?: LocalDateTime;
  selected: boolean;
  onClick: () => void;
}) {
  const { label, time, selected, onClick } = props;
  return (
    <button type="button" aria-pressed={selected} onClick={onClick}>
      <b>{label}</b>
      <time>{time?.minuteText ?? '现在'}</time>
    </button>
  );
}
