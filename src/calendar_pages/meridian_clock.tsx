import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { Card } from '../app/ui/card';
import { Icon } from '../app/ui/icon';
import { EarthlyBranch } from '../calendar_core/core/cycle';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';
import { meridians } from '../calendar_core/data/meridians';
import { AutoScrollList } from './auto_scroll_list';
import { CardHeaderChip } from './badges';
import { CalendarPageLayout } from './calendar_page_layout';
import styles from './meridian_clock.module.css';
import { ShownMoment } from './shown_moment';

const LAST_SECOND = 86399;

/** 子午流注: the meridian of the body that governs the hour. */
export function MeridianClockPage({ time }: { time?: LocalDateTime }) {
  const [moment] = useState(() => new ShownMoment(time, 'hour'));
  return (
    <CalendarPageLayout
      title="子午流注"
      moment={moment}
      rule="next day"
      board={<Dial moment={moment} />}
    >
      <RulingMeridian moment={moment} />
    </CalendarPageLayout>
  );
}

/** The day as a dial, with midnight and 子 at the bottom and noon at the top. */
const Dial = observer(function Dial({ moment: { time } }: { moment: ShownMoment }) {
  const percent = (time.secondOfDay / LAST_SECOND) * 100;
  return (
    <svg
      className={styles.dial}
      viewBox="-50 -50 100 100"
      role="img"
      aria-label={`一天的进度：${Math.floor(percent)}%`}
    >
      <circle className={styles.track} r={36} />
      <circle
        className={styles.passed}
        r={36}
        pathLength={100}
        transform="rotate(90)"
        style={{ strokeDasharray: `${percent} 100` }}
      />
      {meridians.map(({ branch, name }, i) => (
        <g key={branch} data-current={i === EarthlyBranch.ofHour(time.hour).index || undefined}>
          <DialLabel text={name} hour={i} radius={42} className={styles.meridian} />
          <DialLabel text={branch} hour={i} radius={25.6} className={styles.branch} />
        </g>
      ))}
      <text className={styles.percent} y={1}>
        {Math.floor(percent)}%
      </text>
      <text className={styles.caption} y={9}>
        一天的进度
      </text>
    </svg>
  );
});

interface DialLabelProps {
  text: string;
  /** 0 for 子. */
  hour: number;
  radius: number;
  className: string;
}

/** Text along the circle. Rotated by 180° in the lower half, so that it is never upside down. */
function DialLabel({ text, hour, radius, className }: DialLabelProps) {
  const isLow = hour <= 2 || hour >= 10;
  const position = `rotate(${180 + 30 * hour}) translate(0 ${-radius})`;
  return (
    <text className={className} transform={isLow ? `${position} rotate(180)` : position}>
      {text}
    </text>
  );
}

const RulingMeridian = observer(function RulingMeridian({
  moment: { time, selectionCount },
}: {
  moment: ShownMoment;
}) {
  const current = EarthlyBranch.ofHour(time.hour).index;
  const { branch, name, hours, description, tip } = meridians[current];
  const rows = meridians.map((meridian, i) => (
    <>
      <span>
        {meridian.branch} <b className={styles.name}>{meridian.name}</b>
      </span>
      {i === current && <span>当令</span>}
      <span className={styles.hours}>{meridian.hours}</span>
    </>
  ));
  return (
    <>
      <Card
        title={`${name}当令`}
        actions={
          <CardHeaderChip>
            {branch}时 {hours}
          </CardHeaderChip>
        }
      >
        <p>{description}</p>
        <p className={styles.tip}>
          <Icon name="info" size={18} />
          {tip}
        </p>
      </Card>
      <AutoScrollList
        label="十二时辰"
        rows={rows}
        current={current}
        selectionCount={selectionCount}
      />
    </>
  );
});
