import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { Page } from '../app/shell/page';
import { IconButton } from '../app/ui/button';
import { TIME_SCALES } from '../calendar_core/almanac/energy';
import { FourPillars, type PillarRule } from '../calendar_core/core/pillars';
import { lunarMonthDayText } from '../calendar_core/core/text';
import { VisuallyHidden } from '../charts/components/visually_hidden';
import { pickDateTimeByCalendarSettings } from '../date_picker/open_date_picker';
import styles from './calendar_page_layout.module.css';
import type { ShownMoment, StepUnit } from './shown_moment';

interface CalendarPageLayoutProps {
  title: string;
  moment: ShownMoment;
  /** Whether 23:00 to 23:59 belongs to the same day or the next in the pillars of the header. */
  rule?: PillarRule;
  /** Labels the arrows with the time scale selected on the page: 上一流日 instead of 前一天. */
  usesScaleLabels?: boolean;
  /** Shown at the right end of the title bar. */
  actions?: ReactNode;
  /** The main content: a drawing, a month grid or cards. */
  board: ReactNode;
  /** Shown beside the board, or below it in a single column. */
  children?: ReactNode;
}

/**
 * Layout of a calendar page: the shown moment with its navigation, a board, and details. All pages
 * consist of it and a `ShownMoment`; `festivals.tsx` is the smallest, and `tools.tsx` lists them.
 */
export const CalendarPageLayout = observer(function CalendarPageLayout(
  props: CalendarPageLayoutProps,
) {
  const { title, moment, rule = 'same day', usesScaleLabels, actions, board, children } = props;
  return (
    <Page title={title} actions={actions} width="full" scroll={false}>
      <div className={styles.page}>
        <div className={styles.panes} data-single={children ? undefined : true}>
          <DayHeader moment={moment} rule={rule} usesScaleLabels={usesScaleLabels} />
          <div className={styles.board}>{board}</div>
          {children && <div className={styles.side}>{children}</div>}
        </div>
      </div>
    </Page>
  );
});

const STEP_NAMES: Partial<Record<StepUnit, [string, string]>> = {
  hour: ['上一小时', '下一小时'],
  day: ['前一天', '后一天'],
  firstOfMonth: ['上个月', '下个月'],
};

function stepNames(unit: StepUnit, usesScaleLabels?: boolean) {
  const scale = TIME_SCALES.find(({ value }) => value === unit)?.label;
  return (!usesScaleLabels && STEP_NAMES[unit]) || [`上一${scale}`, `下一${scale}`];
}

type DayHeaderProps = Pick<CalendarPageLayoutProps, 'moment' | 'usesScaleLabels'> & {
  rule: PillarRule;
};

const DayHeader = observer(function DayHeader({ moment, rule, usesScaleLabels }: DayHeaderProps) {
  const { time, unit } = moment;
  const [previous, next] = stepNames(unit, usesScaleLabels);
  const previousButton = (
    <IconButton
      icon="back"
      label={previous}
      size={20}
      disabled={!moment.after(-1)}
      onClick={() => moment.step(-1)}
    />
  );
  const nextButton = (
    <IconButton
      icon="forward"
      label={next}
      size={20}
      disabled={!moment.after(1)}
      onClick={() => moment.step(1)}
    />
  );
  return (
    <header className={styles.header} data-grid={unit === 'firstOfMonth' || undefined}>
      <div className={styles.date}>
        <span aria-live="polite">
          <VisuallyHidden>
            {unit === 'hour' ? `${time.date.text} ${time.hour}时` : time.date.text}
          </VisuallyHidden>
        </span>
        <span aria-hidden="true">
          <b>{time.year}</b>
          <b>{time.month}</b>
          <i>/</i>
          <b>{time.day}</b>
        </span>
        {unit !== 'firstOfMonth' && <time>{time.clockText}</time>}
      </div>
      {unit === 'firstOfMonth' ? (
        <div className={styles.steps}>
          {previousButton}
          {nextButton}
        </div>
      ) : (
        <div className={styles.lunar}>
          {previousButton}
          <LunarDay moment={moment} rule={rule} />
          {nextButton}
        </div>
      )}
      <div className={styles.now}>
        <button type="button" className={styles.today} onClick={moment.showNow}>
          今
        </button>
        <IconButton
          icon="calendar"
          label="选择日期时间"
          size={22}
          onClick={async () => {
            const picked = await pickDateTimeByCalendarSettings(time, 'almanac');
            if (picked) moment.show(picked);
          }}
        />
      </div>
    </header>
  );
});

const LunarDay = observer(function LunarDay({
  moment: { time },
  rule,
}: {
  moment: ShownMoment;
  rule: PillarRule;
}) {
  return (
    <p>
      <b>{lunarMonthDayText(time.date)}</b>
      <span>{FourPillars.of(time, rule).text}</span>
    </p>
  );
});
