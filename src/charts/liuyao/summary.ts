import type { PersonParams, RecordSummary } from '../records/record_params';

export const liuyaoSummary: RecordSummary = (params) => [params.text('qiGuaMethod')];

export const liuyaoPersonParams: PersonParams = { name: 'guestInfo' };
