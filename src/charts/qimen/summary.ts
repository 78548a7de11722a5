import type { RecordSummarizer } from '../records/record_params';
import { initialQimenOptions, qimenMethodTexts } from './engine/options';

export const qimenSummary: RecordSummarizer = (params) => {
  const keys = Object.keys(initialQimenOptions);
  return qimenMethodTexts(Object.fromEntries(keys.map((key) => [key, params.text(key)])));
};
