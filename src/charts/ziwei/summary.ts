import type { RecordSummarizer } from '../records/record_params';

export const ziweiSummary: RecordSummarizer = (params) => [
  params.text('gender'),
  params.record.guaZhu,
  params.lastHour({ key: 'ziwei_late_zishi_mode', early: 'current', initial: 'current' }),
];
