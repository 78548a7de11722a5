import { useState } from 'react';
import type { InputPageProps } from '../chart_page/chart_method';
import { ChartFormState } from '../forms/chart_form_state';
import { ChartFormPage } from '../forms/form_page';
import {
  type DaliurenOptions,
  type DaliurenRequest,
  HARM_METHODS,
  initialDaliurenOptions,
  MONTH_GENERAL_METHODS,
  NOBLE_METHODS,
  NOBLE_TYPES,
} from './engine/request';
import { daliurenPersonParamKeys } from './summary';

type Choices = DaliurenOptions & Pick<DaliurenRequest, 'selectedYear' | 'selectedGender'>;

const createForm = () =>
  new ChartFormState<Choices>(
    { ...initialDaliurenOptions, selectedYear: 0, selectedGender: '男' },
    {
      options: [
        { key: 'selectedYear', label: '年份', kind: 'year', unknown: true },
        { key: 'selectedGender', label: '卦主性别', options: ['男', '女'] },
        { key: 'changeMethod', label: '换将方式', options: MONTH_GENERAL_METHODS },
        { key: 'nobleMethod', label: '贵神起法', options: NOBLE_METHODS },
        { key: 'nobleType', label: '贵神类型', options: NOBLE_TYPES },
        { key: 'harmMethod', label: '涉害取法', options: HARM_METHODS },
        {
          key: 'activeTime',
          label: '活时选择',
          kind: 'digits',
          placeholder: '1-12（可选）',
          maxLength: 2,
          randomMax: 12,
        },
      ],
      personParamKeys: daliurenPersonParamKeys,
    },
  );

export function DaliurenInputPage({ start }: InputPageProps<DaliurenRequest>) {
  const [form] = useState(createForm);
  const onStart = () => {
    const { time, owner, matter, choices } = form;
    const characterName = owner?.name ?? '';
    const characterBirthTime = owner?.birthDate ?? null;
    return start(
      { ...choices, characterName, characterBirthTime, question: matter, divineTime: time },
      owner,
    );
  };
  return <ChartFormPage form={form} matterLabel="起卦事项" onStart={onStart} />;
}
