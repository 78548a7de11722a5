import type { PersonParams, RecordSummarizer } from '../records/record_params';

export const meihuaSummary: RecordSummarizer = (params) => [params.text('qiGuaMethod')];

export const meihuaPersonParams: PersonParams = { name: 'guaZhu' };
