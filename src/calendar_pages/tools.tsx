import type { ComponentType } from 'react';
import { latePage } from '../app/shell/late';
import { openPage } from '../app/shell/open';
import type { IconName } from '../app/ui/icon';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';

/** A page of the calendar opens at a moment, or goes with the clock. */
type CalendarTool = ComponentType<{ time?: LocalDateTime }>;

interface ToolEntry {
  title: string;
  icon: IconName;
  page: CalendarTool;
}

/** The tools of the calendar in the order of its tiles. */
export const CALENDAR_TOOLS: readonly ToolEntry[] = [
  { title: '黄历', icon: 'book', page: latePage(async () => (await import('./almanac')).AlmanacPage) },
  { title: '节日', icon: 'star', page: latePage(async () => (await import('./festivals')).FestivalPage) },
  {
    title: '节气',
    icon: 'leaf',
    page: latePage(async () => (await import('./solar_terms')).SolarTermsPage),
  },
  { title: '月相', icon: 'moon', page: latePage(async () => (await import('./moon_phase')).MoonPhasePage) },
  {
    title: '道历',
    icon: 'taiji',
    page: latePage(async () => (await import('./taoist')).TaoistCalendarPage),
  },
  {
    title: '佛历',
    icon: 'heart',
    page: latePage(async () => (await import('./buddhist')).BuddhistCalendarPage),
  },
  {
    title: '藏历',
    icon: 'mountain',
    page: latePage(async () => (await import('./tibetan')).TibetanCalendarPage),
  },
  { title: '天气', icon: 'sun', page: latePage(async () => (await import('./energy_map')).EnergyMapPage) },
  {
    title: '子午流注',
    icon: 'clock',
    page: latePage(async () => (await import('./meridian_clock')).MeridianClockPage),
  },
  {
    title: '九宫飞星',
    icon: 'chart',
    page: latePage(async () => (await import('./nine_stars')).NineStarsPage),
  },
];

export const openCalendarPage = (title: string, CalendarPage: CalendarTool, time?: LocalDateTime) =>
  openPage(<CalendarPage time={time} />, { title });

const PerpetualCalendarPage = latePage(async () => (await import('./perpetual')).PerpetualCalendarPage);

export const openPerpetualCalendar = (time?: LocalDateTime) => openCalendarPage('万年历', PerpetualCalendarPage, time);
