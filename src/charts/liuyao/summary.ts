import type { RecordSummary } from '../records/record_params';

export const liuyaoSummary: RecordSummary = (params) => [params.text('qiGuaMethod')];
