import type { RecordSummary } from '../records/record_params';

export const qizhengSummary: RecordSummary = (params) => [params.text('gender'), params.record.guaZhu];
