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
  { title: '节日', icon: 'star', page: lazy(async () => ({ default: (await import('./festivals')).FestivalPage })) },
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
    icon: 'moon',
    page: lazy(async () => ({ default: (await import('./tibetan')).TibetanCalendarPage })),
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
