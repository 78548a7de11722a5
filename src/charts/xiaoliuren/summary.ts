import type { RecordSummary } from '../records/record_params';

const METHODS: Record<string, string> = { time: '时间起卦', manual: '手动起卦', number: '数字起卦' };

const summaryOf =
  (school: string): RecordSummary =>
  (params) => {
    const method = params.text('method');
    return [method && (METHODS[method] ?? method), params.text('timeType'), school];
  };

export const daojiaSummary = summaryOf('道家');
export const jiangshiSummary = summaryOf('江氏');
