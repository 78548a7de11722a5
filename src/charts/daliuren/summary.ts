import type { RecordSummary } from '../records/record_params';

export const daliurenSummary: RecordSummary = (params) => {
  const activeTime = params.text('activeTime');
  return [
    params.year('selectedYear'),
    ...['selectedGender', 'changeMethod', 'nobleMethod', 'nobleType', 'harmMethod'].map((key) => params.text(key)),
    activeTime && `活时(${activeTime})`,
  ];
};
