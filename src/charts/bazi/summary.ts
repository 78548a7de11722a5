import type { RecordSummarizer } from '../records/record_params';

export const baziSummary: RecordSummarizer = (params) => [
  params.text('gender'),
  params.lastHour({ key: 'bazi_zishi_mode', early: 'early', initial: 'late' }),
];
