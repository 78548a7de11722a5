import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { castDaliuren } from './cast';
import { lessonHeading, lessonInterpretationOf } from './lesson_heading';
import { initialDaliurenOptions } from './request';

const cast = (moment: string, harmMethod = initialDaliurenOptions.harmMethod) =>
  castDaliuren({
    ...initialDaliurenOptions,
    characterName: '',
    characterBirthTime: null,
    selectedYear: 0,
    selectedGender: '',
    question: '',
    harmMethod,
    divineTime: LocalDateTime.parse(moment),
  });

test.each([
  [
    '2024-12-26 18:00',
    '甲子日 第九局 干上午',
    '元首',
    '初传辰（妻财），中传申（官鬼），末传子（父母）。三传会成水局',
  ],
  [
    '2025-01-16 16:00',
    '乙酉日 第八局 干上酉',
    '知一',
    '初传未（妻财）旬空，中传子（父母），末传巳（子孙）。起头有利可图，一时落不到手',
  ],
  [
    '2025-01-16 23:30',
    '丙戌日 第十二局 四课、三传及其空亡属乙酉日，干上巳',
    '重审',
    '初传亥（父母），中传子（父母），末传丑（妻财）。三传逐位而进',
  ],
])('describes the lesson at %s: %s, %s', (moment, heading, form, transmissions) => {
  const chart = cast(moment);
  const { 课体, 三传 } = lessonInterpretationOf(chart);
  expect(Object.values(lessonHeading(chart)).join(' ')).toBe(heading);
  expect(课体.startsWith(`${form}。`)).toBe(true);
  expect(三传.startsWith(transmissions)).toBe(true);
});

test('describes the same transmissions as the chart at every hour of ten days', () => {
  for (const harmMethod of ['涉害深度法', '直取孟仲季'] as const) {
    for (let hour = 0; hour < 10 * 24; hour++) {
      const chart = cast(
        LocalDateTime.parse('2025-01-01 00:30').plusMinutes(hour * 60).secondText,
        harmMethod,
      );
      const shown = chart.sanChuanData.map(({ dizhi, liuqin }) => dizhi + liuqin).join('，');
      const { 干支, 三传 } = lessonInterpretationOf(chart);
      const described = [...三传.matchAll(/传(.)（妻?(.)/g)]
        .map(([, branch, kin]) => branch + kin)
        .join('，');
      expect(described, chart.divineTime).toBe(shown);
      expect(干支.startsWith(`干上${chart.siKeData[3].tianpan}`)).toBe(true);
    }
  }
});
