import type { PersonParamKeys, RecordSummarizer } from '../records/record_params';

export const bazhaiSummary: RecordSummarizer = (params) => {
  const type = params.text('houseType');
  const group = params.text('houseGroup');
  const house = type && group ? `${type}(${group})` : type;
  return [params.text('orientation'), house, params.text('gender'), params.year('year')];
};

export const bazhaiPersonParamKeys: PersonParamKeys = { gender: 'gender', year: 'year' };
