import type { PersonParams, RecordSummary } from '../records/record_params';

export const meihuaSummary: RecordSummary = (params) => [params.text('qiGuaMethod')];

export const meihuaPersonParams: PersonParams = { name: 'guaZhu' };
