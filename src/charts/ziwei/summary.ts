import type { RecordSummarizer } from '../records/record_params';

export const ziweiSummary: RecordSummarizer = (params) => [
  params.text('gender'),
  params.record.guaZhu,
  params.lastHour('ziwei_late_zishi_mode', 'current', 'current'),
];
