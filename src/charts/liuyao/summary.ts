import type { PersonParamKeys, RecordSummarizer } from '../records/record_params';

export const liuyaoSummary: RecordSummarizer = (params) => [params.text('qiGuaMethod')];

export const liuyaoPersonParamKeys: PersonParamKeys = { name: 'guestInfo' };
