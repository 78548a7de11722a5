import { currentLayout, isWide } from '../app/ui/use_layout';
import type { ScreenState } from '../app/ui/use_screen';
import type { ChartAttachment } from '../charts/chart_page/chart_navigation';
import { createChartSettings } from '../charts/chart_page/chart_rules';
import { DisplaySettings } from '../charts/chart_page/display_settings';
import { methodOf } from '../charts/methods';
import { rulesOf } from '../charts/record_rules';
import { withCurrentClient } from '../charts/records/chart_client';
import type { ChartRecord } from '../charts/records/chart_record';

/** Casts a saved chart as its page does, and describes in a prompt what the user would see. */
export async function createChartAttachment(saved: ChartRecord): Promise<ChartAttachment> {
  const record = withCurrentClient(saved);
  const method = await methodOf(record.shuShuType).code.get();
  const store = createChartSettings(await rulesOf(record), method);
  const settings = new DisplaySettings(method.settings ?? [], isWide(currentLayout()), store);
  const state = method.createState(method.fromRecord(record), settings) as ScreenState;
  await state.start?.();
  const prompt = method.aiPrompt(state, record, method.initialDrawing ?? 0);
  state.life?.end();
  return { record, prompt };
}

/** Formats the method, matter and time of a record. */
export function recordHeader({ shuShuType, qiGuaShiXiang, qiGuaTime }: ChartRecord) {
  const matter = qiGuaShiXiang?.trim();
  const hasMatter = matter && matter !== '未设置起卦事项';
  return [
    `【术数】${shuShuType.label}`,
    ...(hasMatter ? [`【事项】${matter}`] : []),
    `【时间】${qiGuaTime.minuteText}`,
  ].join('\n');
}

/** Formats an attached chart for the consultant: the header of its record, then its prompt. */
export const chartContext = ({ record, prompt }: ChartAttachment) =>
  `${recordHeader(record)}\n\n\n${prompt}`;
