import type { PersonParams, RecordSummary } from '../records/record_params';

export const liuyaoSummary: RecordSummary = (params) => [params.text('qiGuaMethod')];

export const liuyaoPerson: PersonParams = { name: 'guestInfo' };
