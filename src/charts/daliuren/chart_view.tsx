import { observer } from 'mobx-react-lite';
import { Card } from '../../app/ui/card';
import { isWide } from '../../app/ui/use_layout';
import { ChartPanes } from '../blocks/chart_panes';
import { FactRow } from '../blocks/fact_row';
import { DateHeaderBlock, OwnerMethodMatterBlock } from '../blocks/header_blocks';
import { ShenshaLine } from '../blocks/shensha_line';
import { SpokenList } from '../blocks/spoken';
import type { ChartViewProps } from '../frame/chart_method';
import styles from './chart_view.module.css';
import type { DaliurenChart } from './engine/chart_data';
import { imperialReference, lessonHeading } from './engine/reference';
import { type DaliurenRequest, daliurenMethodTexts } from './engine/request';
import { LessonsTable, TransmissionsTable } from './lesson_tables';
import { PlateBoard } from './plate_board';
import { SAN_GONG_SETTING, YEARS_FIRST_SETTING } from './settings';
import { spokenLessons, spokenPlaces, spokenTransmissions } from './spoken_chart';

export interface DaliurenChartState {
  request: DaliurenRequest;
  chart: DaliurenChart;
}

export const DaliurenChartView = observer(function DaliurenChartView(props: ChartViewProps<DaliurenChartState>) {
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
          <SpokenList name="天地盘" lines={spokenPlaces(chart)} />
          <div className={styles.tables}>
            <Card>
              <TransmissionsTable transmissions={chart.sanChuanData} />
              <SpokenList name="三传" lines={spokenTransmissions(chart)} />
            </Card>
            <Card>
              <LessonsTable lessons={chart.siKeData} />
              <SpokenList name="四课" lines={spokenLessons(chart)} />
            </Card>
          </div>
        </div>
      }
      text={
        <>
          {!yearsFirst && years}
          <Reference chart={chart} />
        </>
      }
    />
  );
});

const TINTS = ['#ff9800', '#435bfc', '#9c27b0', '#009688'];

/** 年命: what the person's year and gender give, the month general and the day's shensha. */
function YearsOfPerson({ state: { request, chart }, short }: { state: DaliurenChartState; short: boolean }) {
  const facts = {
    性别: chart.selectedGender || '未知',
    本命: chart.nianMing,
    行年: chart.xingNian,
    月将: chart.currentYueJiangDiZhi,
  };
  return (
    <Card className={styles.years}>
      <FactRow facts={facts} tints={TINTS} />
      <ShenshaLine time={request.divineTime} short={short} />
    </Card>
  );
}

/** 课名 and what is said of the lesson. */
function Reference({ chart }: { chart: DaliurenChart }) {
  const { sections } = imperialReference(chart);
  const { day, count, overStem, ofDayBefore } = lessonHeading(chart);
  return (
    <Card>
      <h2 className={styles.lesson}>
        课名：<span>{day}</span> <em>{count}</em> {overStem}
      </h2>
      {ofDayBefore && <p>{ofDayBefore}</p>}
      {Object.entries(sections).map(([title, text]) => (
        <section key={title} className={styles.section}>
          <h3>{title}</h3>
          <p>{text}</p>
        </section>
      ))}
    </Card>
  );
}
