import { observer } from 'mobx-react-lite';
import { Card } from '../../app/ui/card';
import { isWide } from '../../app/ui/use_layout';
import type { ChartViewProps } from '../chart_page/chart_method';
import { ChartPanes } from '../components/chart_panes';
import { FactColumns } from '../components/fact_columns';
import { DateHeaderBlock, OwnerMethodMatterBlock } from '../components/header_blocks';
import { ShenshaLine } from '../components/shensha_line';
import { VisuallyHiddenList } from '../components/visually_hidden';
import styles from './chart_view.module.css';
import type { DaliurenChart } from './engine/chart_data';
import { lessonHeading, lessonInterpretationOf } from './engine/lesson_heading';
import { type DaliurenRequest, daliurenMethodTexts } from './engine/request';
import { LessonsTable, TransmissionsTable } from './lesson_tables';
import { PlateBoard } from './plate_board';
import { describeLessons, describePlate, describeTransmissions } from './screen_reader_texts';
import { SAN_GONG_SETTING, YEARS_FIRST_SETTING } from './settings';

export interface DaliurenChartState {
  request: DaliurenRequest;
  chart: DaliurenChart;
}

export const DaliurenChartView = observer(function DaliurenChartView(
  props: ChartViewProps<DaliurenChartState>,
) {
  const { state, settings, layout } = props;
  const { request, chart } = state;
  const wide = isWide(layout);
  const years = <YearsOfPerson state={state} short={!wide} />;
  const yearsFirst = !wide && settings.isOn(YEARS_FIRST_SETTING);
  return (
    <ChartPanes
      split={[11, 9]}
      head={
        <>
          <DateHeaderBlock time={request.divineTime} />
          <OwnerMethodMatterBlock
            owner={request.characterName}
            method={daliurenMethodTexts(request).join(' + ')}
            matter={request.question}
          />
          {yearsFirst && years}
        </>
      }
      board={
        <div className={styles.board}>
          <PlateBoard places={chart.tianDiPan} sanGong={settings.isOn(SAN_GONG_SETTING)} />
          <VisuallyHiddenList name="天地盘" lines={describePlate(chart)} />
          <div className={styles.tables}>
            <Card>
              <TransmissionsTable transmissions={chart.sanChuanData} />
              <VisuallyHiddenList name="三传" lines={describeTransmissions(chart)} />
            </Card>
            <Card>
              <LessonsTable lessons={chart.siKeData} />
              <VisuallyHiddenList name="四课" lines={describeLessons(chart)} />
            </Card>
          </div>
        </div>
      }
      text={
        <>
          {!yearsFirst && years}
          <LessonCard chart={chart} />
        </>
      }
    />
  );
});

const TINTS = ['#ff9800', '#435bfc', '#9c27b0', '#009688'];

/** 年命: values of the person's year and gender, the month general and the day's shensha. */
function YearsOfPerson({
  state: { request, chart },
  short,
}: {
  state: DaliurenChartState;
  short: boolean;
}) {
  const facts = {
    性别: chart.selectedGender || '未知',
    本命: chart.nianMing,
    行年: chart.xingNian,
    月将: chart.currentYueJiangDiZhi,
  };
  return (
    <Card className={styles.years}>
      <FactColumns facts={facts} tints={TINTS} />
      <ShenshaLine time={request.divineTime} short={short} />
    </Card>
  );
}

/** 课名 and the interpretation of the lesson. */
function LessonCard({ chart }: { chart: DaliurenChart }) {
  const { day, count, overStem, ofDayBefore } = lessonHeading(chart);
  return (
    <Card>
      <h2 className={styles.lesson}>
        课名：<span>{day}</span> <em>{count}</em> {overStem}
      </h2>
      {ofDayBefore && <p>{ofDayBefore}</p>}
      {Object.entries(lessonInterpretationOf(chart)).map(([title, text]) => (
        <section key={title} className={styles.section}>
          <h3>{title}</h3>
          <p>{text}</p>
        </section>
      ))}
    </Card>
  );
}
