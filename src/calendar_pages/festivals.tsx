import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { AlmanacLunarDate } from '../calendar_core/almanac/almanac_lunar_date';
import { BuddhistDay } from '../calendar_core/almanac/buddhist';
import {
  lunarFestivals,
  otherLunarDays,
  otherSolarDays,
  solarFestivals,
} from '../calendar_core/almanac/festivals';
import { DaoliDay, taoistFestivalText } from '../calendar_core/almanac/taoist';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';
import { BuddhistFestivalsCard } from './buddhist';
import { CalendarPageLayout } from './calendar_page_layout';
import styles from './festivals.module.css';
import { FestivalsCard } from './festivals_card';
import { ShownMoment } from './shown_moment';

/** 节日: the festivals of a day in four calendars. */
export function FestivalPage({ time }: { time?: LocalDateTime }) {
  const [moment] = useState(() => new ShownMoment(time));
  return (
    <CalendarPageLayout title="节日" moment={moment} board={<FestivalsOfDay moment={moment} />} />
  );
}

const FestivalsOfDay = observer(function FestivalsOfDay({
  moment: { time },
}: {
  moment: ShownMoment;
}) {
  const solar = time.date;
  const lunar = AlmanacLunarDate.ofTime(time);
  return (
    <div className={styles.cards}>
      <FestivalsCard
        title="阳历节日"
        main={solarFestivals(solar)}
        further={otherSolarDays(solar)}
      />
      <FestivalsCard
        title="阴历节日"
        main={lunarFestivals(lunar)}
        further={otherLunarDays(lunar)}
      />
      <FestivalsCard
        title="道历节日"
        main={new DaoliDay(lunar).festivals.map(taoistFestivalText)}
      />
      <BuddhistFestivalsCard day={new BuddhistDay(lunar)} />
    </div>
  );
});
