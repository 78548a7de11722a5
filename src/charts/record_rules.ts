import type { JsonObject } from '../app/json';
import { log } from '../app/log';
import { createChartSettings, currentRules } from './chart_page/chart_rules';
import { DisplaySettings } from './chart_page/display_settings';
import { methodOf } from './methods';
import type { ChartRecord } from './records/chart_record';

/**
 * Returns the rules of a saved chart, or those of the device. Exported and published charts include
 * them.
 */
export const rulesOf = async ({ rules, shuShuType }: ChartRecord): Promise<JsonObject> =>
  rules ?? currentRules(await methodOf(shuShuType).code.get());

/**
 * Describes a chart as cast with the given rules, or returns an empty string if it can't be cast.
 */
export async function describeChart(rules: JsonObject, record: ChartRecord): Promise<string> {
  const method = await methodOf(record.shuShuType).code.get();
  const settings = new DisplaySettings(
    method.settings ?? [],
    true,
    createChartSettings(rules, method, true),
  );
  try {
    return method.aiPrompt(method.createState(method.fromRecord(record), settings), record, 0);
  } catch (error) {
    log.warn('无法排盘', error);
    return '';
  }
}
