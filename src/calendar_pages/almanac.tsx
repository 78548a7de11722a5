import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { Card } from '../app/ui/card';
import { moveFocusByArrowKey } from '../app/ui/tabs';
import {
  activitiesOfDay,
  activitiesOfHour,
  luckOfHour,
  spiritsOfDay,
} from '../calendar_core/almanac/activities';
import { AlmanacLunarDate } from '../calendar_core/almanac/almanac_lunar_date';
import {
  dayGodOf,
  dutyOfficerOf,
  fetalGodPosition,
  mansionOfDay,
  pengzuTaboos,
} from '../calendar_core/almanac/day_attributes';
import {
  clashDirection,
  clashText,
  mansionVerse,
  pentadName,
  salaryText,
  termAndPentadText,
} from '../calendar_core/almanac/day_texts';
import {
  type DirectedGod,
  directionOfGod,
  taisuiDirectionOfDay,
  taisuiDirectionOfMonth,
  taisuiDirectionOfYear,
} from '../calendar_core/almanac/directions';
import { dogDay, nineNinesDay } from '../calendar_core/almanac/seasons';
import { BRANCHES, EarthlyBranch, type Ganzhi } from '../calendar_core/core/cycle';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { LunarDate } from '../calendar_core/core/lunar_date';
import { FourPillars, GanzhiDay, hourPillar } from '../calendar_core/core/pillars';
import { FactColumns } from '../charts/components/fact_columns';
import styles from './almanac.module.css';
import { CalendarPageLayout } from './calendar_page_layout';
import { ShownMoment } from './shown_moment';

/**
 * 黄历: favorable and unfavorable activities of a day and its hours, and all other attributes of
 * the day.
 */
export function AlmanacPage({ time }: { time?: LocalDateTime }) {
  const [moment] = useState(() => new ShownMoment(time));
  return (
    <CalendarPageLayout title="黄历" moment={moment} board={<Advice moment={moment} />}>
      <DayFacts moment={moment} />
    </CalendarPageLayout>
  );
}

/**
 * Lists the activities of the day with the spirits that are their reason, and those of the selected
 * hour.
 */
const Advice = observer(function Advice({ moment }: { moment: ShownMoment }) {
  const { time } = moment;
  const day = GanzhiDay.of(time.date);
  const ofDay = activitiesOfDay(day);
  const ofHour = activitiesOfHour(time);
  const spirits = spiritsOfDay(day);
  return (
    <div className={styles.advice}>
      <Card>
        <Names title="日宜" names={ofDay.lucky} />
        <Names title="吉神宜趋" names={spirits.good} reason />
      </Card>
      <Card>
        <Names title="日忌" names={ofDay.unlucky} bad />
        <Names title="凶煞宜忌" names={spirits.bad} bad reason />
      </Card>
      <Card title="时辰" className={styles.wide}>
        <Hours moment={moment} />
      </Card>
      <Card>
        <Names title="时宜" names={ofHour.lucky} />
      </Card>
      <Card>
        <Names title="时忌" names={ofHour.unlucky} bad />
      </Card>
    </div>
  );
});

interface NamesProps {
  title: string;
  names: readonly string[];
  bad?: boolean;
  /** Whether these are the reasons for the list above. */
  reason?: boolean;
}

function Names({ title, names, bad, reason }: NamesProps) {
  return (
    <section className={styles.names} data-bad={bad || undefined} data-reason={reason || undefined}>
      <h2>{title}</h2>
      <ul>
        {names.map((name) => (
          <li key={name}>{name}</li>
        ))}
        {names.length === 0 && <li data-none>无</li>}
      </ul>
    </section>
  );
}

/**
 * Buttons for the twelve double hours. 子 is the one after midnight, or from 23:00 on if the shown
 * moment is then.
 */
const Hours = observer(function Hours({ moment }: { moment: ShownMoment }) {
  const { date, hour } = moment.time;
  const current = EarthlyBranch.ofHour(hour).index;
  return (
    // biome-ignore lint/a11y/useSemanticElements: these are buttons, not form fields
    <div className={styles.hours} role="group" aria-label="时辰" onKeyDown={moveFocusByArrowKey}>
      {BRANCHES.map((branch, i) => {
        const start = LocalDateTime.ofDate(date, i === 0 && hour === 23 ? 23 : 2 * i);
        const pillar = hourPillar(start);
        const luck = luckOfHour(start);
        return (
          <button
            key={branch}
            type="button"
            aria-label={`${branch}时，${pillar.name}，${luck}`}
            aria-pressed={i === current}
            tabIndex={i === current ? 0 : -1}
            onClick={() => moment.show(start)}
          >
            <b>{branch}</b>
            <span>{pillar.stem.name}</span>
            <span>{pillar.branch.name}</span>
            <i data-luck={luck}>{luck}</i>
          </button>
        );
      })}
    </div>
  );
});

const GODS: readonly DirectedGod[] = ['财神', '喜神', '福神', '阳贵', '阴贵'];

const DayFacts = observer(function DayFacts({ moment: { time } }: { moment: ShownMoment }) {
  const { date } = time;
  const { monthPillar, dayPillar } = GanzhiDay.of(date);
  const pillars = FourPillars.of(time);
  const { year, lunarMonth } = LunarDate.ofSolarDate(date);
  const almanac = AlmanacLunarDate.ofTime(time);
  const god = dayGodOf(monthPillar.branch, dayPillar.branch);
  const mansion = mansionOfDay(date.dayNumber);
  return (
    <>
      <Facts
        rows={[
          Object.fromEntries(GODS.map((name) => [name, directionOfGod(name, dayPillar.stem)])),
          { 日冲: clashText(dayPillar), 日煞: clashDirection(dayPillar) },
          {
            时干支: pillars.hourPillar.name,
            时冲: clashText(pillars.hourPillar),
            时煞: clashDirection(pillars.hourPillar),
          },
          {
            年旬空: voidText(pillars.yearPillar),
            月旬空: voidText(pillars.monthPillar),
            日旬空: voidText(dayPillar),
            时旬空: voidText(pillars.hourPillar),
          },
        ]}
      />
      <Facts
        rows={[
          {
            太岁: `年:${taisuiDirectionOfYear(year)} 月:${taisuiDirectionOfMonth(lunarMonth)}\n日:${taisuiDirectionOfDay(dayPillar, year)}`,
            胎神: fetalGodPosition(dayPillar),
          },
          {
            十二值星: dutyOfficerOf(monthPillar.branch, dayPillar.branch),
            十二天神: `${god.name} ${god.path} ${god.luck}`,
          },
          {
            日禄: salaryText(dayPillar),
            物候: `${pentadName(almanac)} ${termAndPentadText(almanac)}`,
          },
          {
            数九: nineNinesDay(date)?.name ?? '无',
            三伏: dogDay(date)?.name ?? '无',
            星宿: `${mansion.name}(${mansion.animal})`,
            吉凶: mansion.luck,
          },
        ]}
      />
      <Facts
        rows={[
          { 彭祖百忌: pengzuTaboos(dayPillar).join('\n') },
          { 星宿歌诀: verseLines(mansionVerse(almanac)) },
        ]}
        note="旧时择日口诀，说的是当日动土、安葬、嫁娶，仅供参考。"
      />
    </>
  );
});

const Facts = ({ rows, note }: { rows: readonly Record<string, string>[]; note?: string }) => (
  <Card className={styles.facts}>
    {rows.map((facts, i) => (
      <FactColumns key={i} facts={facts} />
    ))}
    {note && <p>{note}</p>}
  </Card>
);

/** Returns the group of ten that a pillar belongs to, and its void branches. */
const voidText = ({ xunShou, xunKong }: Ganzhi) => `${xunShou.name}旬\n${xunKong.join('')}空`;

/** Puts two clauses on each line. */
const verseLines = (verse: string) =>
  verse.replace(/([^，。]+)，([^，。]+)[，。]/g, '$1 $2\n').trim();
