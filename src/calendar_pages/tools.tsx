import { type ComponentType, lazy, Suspense } from 'react';
import { openPage } from '../app/shell/open';
import type { IconName } from '../app/ui/icon';
import { Page } from '../app/ui/page';
import { Loading } from '../app/ui/status';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';

/** A page of the calendar opens at a moment. */
type CalendarTool = ComponentType<{ time: LocalDateTime }>;

interface ToolEntry {
  title: string;
  icon: IconName;
  page: CalendarTool;
}

/** The tools of the calendar in the order of its tiles. */
export const CALENDAR_TOOLS: readonly ToolEntry[] = [
  { title: '黄历', icon: 'book', page: lazy(async () => ({ default: (await import('./almanac')).AlmanacPage })) },
  { title: '节日', icon: 'star', page: lazy(async () => ({ default: (await import('./festivals')).FestivalPage })) },
  {
    title: '节气',
    icon: 'leaf',
    page: lazy(async () => ({ default: (await import('./solar_terms')).SolarTermsPage })),
  },
  { title: '月相', icon: 'moon', page: lazy(async () => ({ default: (await import('./moon_phase')).MoonPhasePage })) },
  {
    title: '道历',
    icon: 'taiji',
    page: lazy(async () => ({ default: (await import('./taoist')).TaoistCalendarPage })),
  },
  {
    title: '佛历',
    icon: 'heart',
    page: lazy(async () => ({ default: (await import('./buddhist')).BuddhistCalendarPage })),
  },
  {
    title: '藏历',
    icon: 'mountain',
    page: lazy(async () => ({ default: (await import('./tibetan')).TibetanCalendarPage })),
  },
  { title: '天气', icon: 'sun', page: lazy(async () => ({ default: (await import('./energy_map')).EnergyMapPage })) },
  {
    title: '子午流注',
    icon: 'clock',
    page: lazy(async () => ({ default: (await import('./meridian_clock')).MeridianClockPage })),
  },
  {
    title: '九宫飞星',
    icon: 'chart',
    page: lazy(async () => ({ default: (await import('./nine_stars')).NineStarsPage })),
  },
];

/** Opens a page of the calendar; its code comes with the first use. */
export function openCalendarPage(title: string, CalendarPage: CalendarTool, time: LocalDateTime) {
  const loading = (
    <Page>
      <Loading />
    </Page>
  );
  return openPage(
    <Suspense fallback={loading}>
      <CalendarPage time={time} />
    </Suspense>,
    { title },
  );
}

const PerpetualCalendarPage = lazy(async () => ({
  default: (await import('./perpetual')).PerpetualCalendarPage,
}));

export const openPerpetualCalendar = (time: LocalDateTime) => openCalendarPage('万年历', PerpetualCalendarPage, time);
