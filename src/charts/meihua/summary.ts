import type { RecordSummary } from '../records/record_params';

export const meihuaSummary: RecordSummary = (params) => [params.text('qiGuaMethod')];
