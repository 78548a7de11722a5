import type { ChartRecord } from './chart_records';

export const summaryTexts = (_record: ChartRecord): string[] => ['查看详情'];
export const SavedRecordCard = ({ record }: { record: ChartRecord }) => <div>{record.qiGuaShiXiang}</div>;
