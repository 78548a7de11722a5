import { useEffect } from 'react';
import { log } from '../app/log';
import { Loaded } from '../app/net/loaded';
import { WhenFetched } from '../app/shell/late';
import { openPage } from '../app/shell/open';
import type { ChartMethod } from './frame/chart_method';
import { confirmLeave, openChart } from './frame/open_chart';
import { SecondTabbar } from './frame/second_tabbar';
import { SecondTabbarState } from './frame/second_tabbar_state';
import { type MethodEntry, methodNamed, methodOf } from './methods';
import { type ChartRecord, chartRecords } from './records/chart_records';
import { CastingRefusal } from './rules/casting_refusal';
import { TaiyiChartPage } from './taiyi_page';

/** Opens the input page of a method. */
export const openMethod = ({ code, kind }: MethodEntry) =>
  void openPage(<WhenFetched code={code}>{(method) => <InputPage method={method} />}</WhenFetched>, {
    title: kind.label,
    code,
  });

function InputPage({ method }: { method: ChartMethod }) {
  useEffect(() => {
    if (!method.prepare) return;
    const timer = setTimeout(method.prepare, 500); // the page itself comes first
    return () => clearTimeout(timer);
  }, [method]);
  return <method.InputPage start={(input, other = method) => openChart(other, input)} />;
}

/** Opens a saved chart as it was, bound to its record. Until it is there its page says so, and can be left. */
export function openChartRecord(record: ChartRecord, { readOnly = false } = {}) {
  const chart = new Loaded(() => reopen(record, readOnly));
  void openPage(<WhenFetched code={chart}>{(state) => <SecondTabbar state={state} />}</WhenFetched>, {
    title: record.shuShuType.label,
    code: chart,
    onBack: () => !chart.value || confirmLeave(chart.value),
  });
}

async function reopen(record: ChartRecord, readOnly: boolean) {
  const method = await methodOf(record.shuShuType).code.get();
  try {
    const { input, chart } = await method.fromRecord(record);
    return new SecondTabbarState(method, input, chart ?? (await method.cast(input)), { recordId: record.id, readOnly });
  } catch (error) {
    log.warn('打开卦象失败', error);
    throw error instanceof CastingRefusal ? error : new CastingRefusal('无法恢复数据', 'error');
  }
}

interface RecordCardTarget {
  recordId?: string;
  /** The method's name as the card shows it. */
  method: string;
  /** The card's short texts; they tell the schools of 小六壬 apart. */
  params?: readonly string[];
  readOnly?: boolean;
}

/** Opens the chart that a card in a post or note points to, or its method's input page when it isn't stored here. */
export function openChartFromRecordCard({ recordId, method, params = [], readOnly }: RecordCardTarget) {
  const record = recordId ? chartRecords.findById(recordId) : undefined;
  if (record) return openChartRecord(record, { readOnly });
  if (method.trim() === '太乙神数') return void openPage(<TaiyiChartPage />);
  const school = ['道家', '江氏'].find((name) => params.some((text) => text.includes(name)));
  const entry = methodNamed(method.includes('（') ? method : `${method.trim()}（${school}）`);
  if (entry) openMethod(entry);
}
