import type { PersonParamKeys, RecordSummarizer } from '../records/record_params';

export const meihuaSummary: RecordSummarizer = (params) => [params.text('qiGuaMethod')];

export const meihuaPersonParamKeys: PersonParamKeys = { name: 'guaZhu' };
