import type { RecordSummarizer } from '../records/record_params';

const METHODS = new Map([
  ['time', '时间起卦'],
  ['manual', '手动起卦'],
  ['number', '数字起卦'],
]);

const summaryOf =
  (school: string): RecordSummarizer =>
  (params) => {
    const method = params.text('method');
    const timeType = params.text('timeType');
    // The time type of a cast by numbers is 数字, which only repeats its method.
    return [
      method && (METHODS.get(method) ?? method),
      timeType === '数字' ? undefined : timeType,
      school,
    ];
  };

export const daojiaSummary = summaryOf('道家');
export const jiangshiSummary = summaryOf('江氏');
