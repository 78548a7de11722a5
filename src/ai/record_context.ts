import { currentLayout, isWide } from '../app/ui/use_layout';
import { DisplaySettings } from '../charts/frame/display_settings';
import { methodOf } from '../charts/methods';
import type { ChartRecord } from '../charts/records/chart_records';

export interface RecordContext {
  /** Method, matter and time. */
  header: string;
  /** All that the consultant is told of a chart. */
  text: string;
}

/** Casts the chart as its page does, so that the consultant knows what the user sees. */
export async function recordContext(record: ChartRecord): Promise<RecordContext> {
  const method = await methodOf(record.shuShuType).code.get();
  const { input, chart } = await method.fromRecord(record);
  const settings = new DisplaySettings(method.settings ?? [], isWide(currentLayout())).followRulesOf(record);
  const state = method.createState(input, chart ?? (await method.cast(input)), settings);
  const header = headerOf(record);
  return { header, text: `${header}\n\n\n${method.aiPrompt(state, record)}` };
}

function headerOf({ shuShuType, qiGuaShiXiang, qiGuaTime }: ChartRecord) {
  const matter = qiGuaShiXiang?.trim();
  const hasMatter = matter && matter !== '未设置起卦事项';
  return [
    `【术数】${shuShuType.label}`,
    ...(hasMatter ? [`【事项】${matter}`] : []),
    `【时间】${qiGuaTime.minuteText}`,
  ].join('\n');
}
