import type { JsonObject } from '../app/json';
import { currentRules } from './frame/chart_rules';
import { methodOf } from './methods';
import type { ChartRecord } from './records/chart_records';

/** The rules by which a saved chart is shown here. It brings them along wherever it goes. */
export const rulesOf = async ({ rules, shuShuType }: ChartRecord): Promise<JsonObject> =>
  rules ?? currentRules(await methodOf(shuShuType).code.get());
