import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import type { ChartRecord } from '../records/chart_record';

/** Navigation targets of an open chart, registered by the calendar and the consultant. Buttons without a target are hidden. */
export const chartNavigation: {
  openCalendar?: (moment: LocalDateTime) => void;
  openConsultant?: (chart?: ChartAttachment) => void;
} = {};

/** A chart with its prompt for the consultant. */
export interface ChartAttachment {
  record: ChartRecord;
  prompt: string;
}
