import type { RecordSummary } from '../records/record_params';

export const ziweiSummary: RecordSummary = (params) => [params.text('gender'), params.record.guaZhu];
