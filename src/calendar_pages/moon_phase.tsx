import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { Card } from '../app/ui/card';
import {
  moonPhase,
  moonPhasePercent,
  moonProgress,
  moonRotationAngle,
} from '../calendar_core/almanac/moon_phase';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';
import { LunarDate } from '../calendar_core/core/lunar_date';
import { moonPhases } from '../calendar_core/data/moon_phases';
import { AutoScrollList } from './auto_scroll_list';
import { CardHeaderChip } from './badges';
import { CalendarPageLayout } from './calendar_page_layout';
import { MoonImage } from './moon_image';
import styles from './moon_phase.module.css';
import { ShownMoment } from './shown_moment';

/** 月相: an image of the moon on a lunar day, and the name of its phase. */
export function MoonPhasePage({ time }: { time?: LocalDateTime }) {
  const [moment] = useState(() => new ShownMoment(time));
  return (
    <CalendarPageLayout title="月相" moment={moment} board={<Moon moment={moment} />}>
      <PhaseOfDay moment={moment} />
    </CalendarPageLayout>
  );
}

const Moon = observer(function Moon({ moment: { time } }: { moment: ShownMoment }) {
  return (
    <div className={styles.sky} role="img" aria-label={`${moonPhase(time.date).name}月`}>
      <div className={styles.moon}>
        <MoonImage phase={moonProgress(time.date)} angle={moonRotationAngle(time.date)} />
      </div>
    </div>
  );
});

const PhaseOfDay = observer(function PhaseOfDay({
  moment: { time, selectionCount },
}: {
  moment: ShownMoment;
}) {
  const phase = moonPhase(time.date);
  const progress = moonProgress(time.date);
  const percent = moonPhasePercent(progress);
  const { day, lunarMonth } = LunarDate.ofSolarDate(time.date);
  const rows = moonPhases.map(({ name, description }) => (
    <>
      <b className={styles.name}>{name}</b>
      <span className={styles.description}>{description}</span>
    </>
  ));
  return (
    <>
      <Card
        title={`${phase.name}月`}
        actions={<CardHeaderChip>日月黄经差值：{phase.angle}</CardHeaderChip>}
      >
        <p>{phase.description}</p>
        <div className={styles.half}>
          <span>{progress > 1 ? '下半月（渐亏）' : '上半月（渐盈）'}</span>
          <b>{percent}%</b>
          <i style={{ '--share': percent / 100 }} />
          <span>农历日</span>
          <span>
            {day} / {lunarMonth.dayCount} 天
          </span>
        </div>
      </Card>
      <AutoScrollList
        label="月相"
        rows={rows}
        current={moonPhases.indexOf(phase)}
        selectionCount={selectionCount}
      />
    </>
  );
});
