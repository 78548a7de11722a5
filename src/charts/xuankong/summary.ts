import type { RecordSummarizer } from '../records/record_params';
import { xuankongPeriodText } from './engine/options';

export const xuankongSummary: RecordSummarizer = (params) => {
  const period = params.number('sanYuanJiuYun');
  return [
    period === undefined ? undefined : xuankongPeriodText(period),
    ...['shanXiang', 'paipanType', 'shuiKou'].map((key) => params.text(key)),
  ];
};
