import type { PersonParamKeys, RecordSummarizer } from '../records/record_params';
import { daliurenMethodTexts, initialDaliurenOptions } from './engine/request';

export const daliurenSummary: RecordSummarizer = (params) => {
  const options = Object.keys(initialDaliurenOptions).map((key) => [key, params.text(key)]);
  return [
    params.year('selectedYear'),
    params.text('selectedGender'),
    ...daliurenMethodTexts(Object.fromEntries(options)),
  ];
};

export const daliurenPersonParamKeys: PersonParamKeys = {
  name: 'characterName',
  gender: 'selectedGender',
  birthTime: 'characterBirthTime',
  year: 'selectedYear',
};
