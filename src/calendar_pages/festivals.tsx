import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { BuddhistDay } from '../calendar_core/almanac/buddhist';
import { lunarFestivals, otherLunarDays, otherSolarDays, solarFestivals } from '../calendar_core/almanac/festivals';
import { AlmanacLunarDate } from '../calendar_core/almanac/lunar_date';
import { DaoliDay, taoistFestivalText } from '../calendar_core/almanac/taoist';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';
import { BuddhistEntries } from './buddhist';
import { CalendarPage } from './calendar_page';
import { EntryCard } from './entry_card';
import styles from './festivals.module.css';
import { ShownMoment } from './shown_moment';

/** 节日: the festivals of a day in four calendars. */
export function FestivalPage({ time }: { time?: LocalDateTime }) {
  const [moment] = useState(() => new ShownMoment(time));
  return <CalendarPage title="节日" moment={moment} board={<FestivalsOfDay moment={moment} />} />;
}

const FestivalsOfDay = observer(function FestivalsOfDay({ moment: { time } }: { moment: ShownMoment }) {
  const solar = time.date;
  const lunar = AlmanacLunarDate.ofTime(time);
  return (
    <div className={styles.cards}>
      <EntryCard title="阳历节日" main={solarFestivals(solar)} further={otherSolarDays(solar)} />
      <EntryCard title="阴历节日" main={lunarFestivals(lunar)} further={otherLunarDays(lunar)} />
      <EntryCard title="道历节日" main={new DaoliDay(lunar).festivals.map(taoistFestivalText)} />
      <BuddhistEntries day={new BuddhistDay(lunar)} />
    </div>
  );
});
