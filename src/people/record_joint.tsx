import type { ChartRecord } from './chart_records';

export const SavedRecordCard = ({ record }: { record: ChartRecord }) => <div>{record.qiGuaShiXiang}</div>;
