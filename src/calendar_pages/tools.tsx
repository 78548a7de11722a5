import type { ComponentType } from 'react';
import { lazyPage } from '../app/shell/lazy_page';
import { openPage } from '../app/shell/open';
import type { IconName } from '../app/ui/icon';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';

/** A calendar page. Follows the clock if it is opened without a time. */
type CalendarTool = ComponentType<{ time?: LocalDateTime }>;

interface ToolEntry {
  title: string;
  icon: IconName;
  page: CalendarTool;
}

/** Calendar tools in the order of their tiles. */
export const CALENDAR_TOOLS: readonly ToolEntry[] = [
  {
    title: '黄历',
    icon: 'book',
    page: lazyPage(async () => (await import('./almanac')).AlmanacPage),
  },
  {
    title: '节日',
    icon: 'star',
    page: lazyPage(async () => (await import('./festivals')).FestivalPage),
  },
  {
    title: '节气',
    icon: 'leaf',
    page: lazyPage(async () => (await import('./solar_terms')).SolarTermsPage),
  },
  {
    title: '月相',
    icon: 'moon',
    page: lazyPage(async () => (await import('./moon_phase')).MoonPhasePage),
  },
  {
    title: '道历',
    icon: 'taiji',
    page: lazyPage(async () => (await import('./taoist')).TaoistCalendarPage),
  },
  {
    title: '佛历',
    icon: 'heart',
    page: lazyPage(async () => (await import('./buddhist')).BuddhistCalendarPage),
  },
  {
    title: '藏历',
    icon: 'mountain',
    page: lazyPage(async () => (await import('./tibetan')).TibetanCalendarPage),
  },
  {
    title: '天气',
    icon: 'sun',
    page: lazyPage(async () => (await import('./energy_map')).EnergyMapPage),
  },
  {
    title: '子午流注',
    icon: 'clock',
    page: lazyPage(async () => (await import('./meridian_clock')).MeridianClockPage),
  },
  {
    title: '九宫飞星',
    icon: 'chart',
    page: lazyPage(async () => (await import('./nine_stars')).NineStarsPage),
  },
];

export const openCalendarPage = (title: string, CalendarPage: CalendarTool, time?: LocalDateTime) =>
  openPage(<CalendarPage time={time} />, { title });

const PerpetualCalendarPage = lazyPage(
  async () => (await import('./perpetual')).PerpetualCalendarPage,
);

export const openPerpetualCalendar = (time?: LocalDateTime) =>
  openCalendarPage('万年历', PerpetualCalendarPage, time);
