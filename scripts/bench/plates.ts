import { LocalDateTime } from '../../src/calendar_core/core/local_date_time';
import { castDaliuren } from '../../src/charts/daliuren/engine/cast';
import { initialDaliurenOptions } from '../../src/charts/daliuren/engine/request';
import { castQimen } from '../../src/charts/qimen/engine/cast';
import { initialQimenOptions } from '../../src/charts/qimen/engine/options';
import type { Benchmark } from '../bench';

/** A different moment for each run, so that caches have no effect. */
let hours = 0;
const nextMoment = () => LocalDateTime.of(2024, 2, 10).plusMinutes(++hours * 60);
const person = {
  characterName: '',
  characterBirthTime: null,
  selectedYear: 1984,
  selectedGender: '男',
  question: '',
};

export const benchmarks: Benchmark[] = [
  {
    name: '奇门遁甲',
    target: '5 ms',
    run: () => castQimen({ ...initialQimenOptions, divineTime: nextMoment() }),
  },
  {
    name: '大六壬',
    target: '5 ms',
    run: () => castDaliuren({ ...initialDaliurenOptions, ...person, divineTime: nextMoment() }),
  },
];
