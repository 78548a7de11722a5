import type { PersonParams, RecordSummarizer } from '../records/record_params';

export const liuyaoSummary: RecordSummarizer = (params) => [params.text('qiGuaMethod')];

export const liuyaoPersonParams: PersonParams = { name: 'guestInfo' };
