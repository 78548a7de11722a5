import { buildPrompt, fact, pillarFacts, recordFacts, subFact } from '../chart_page/prompt_builder';
import type { ChartRecord } from '../records/chart_record';
import type { BazhaiPageState } from './chart_state';
import { PALACE_DIRECTIONS } from './engine/cast';

const INSTRUCTIONS =
  '你是八宅风水师，基于住宅朝向、性别、年份、宅卦与星曜描述吉凶布局，语言专业且易懂。';

export function bazhaiAiPrompt(
  { input, chart: { house, life } }: BazhaiPageState,
  record: ChartRecord,
) {
  const stars = house?.stars.flatMap(
    (star, i) => star && subFact(PALACE_DIRECTIONS[i], `${star.name}（${star.luck}）`),
  );
  return buildPrompt(INSTRUCTIONS, [
    ...recordFacts(record),
    ...pillarFacts(input.time, 'same day'),
    fact('命卦', life && `${life.name}（${life.group}）`),
    fact('宅卦', house && `${house.name}（${house.group}）`),
    house && '- 八方星曜：',
    ...(stars ?? []),
  ]);
}
