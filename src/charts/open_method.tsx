import { useCallback, useEffect, useState } from 'react';
import { log } from '../app/log';
import { openPage } from '../app/shell/open';
import { Page } from '../app/shell/page';
import { LoadFailure, Loading } from '../app/ui/status';
import { ToastService } from '../app/ui/toast';
import type { ChartMethod } from './frame/chart_method';
import { openChart } from './frame/open_chart';
import { type MethodEntry, methodNamed, methodOf } from './methods';
import { type ChartRecord, chartRecords } from './records/chart_records';
import { CastingRefusal } from './rules/casting_refusal';
import { TaiyiChartPage } from './taiyi_page';

/** Opens the input page of a method. */
export const openMethod = ({ load, kind }: MethodEntry) =>
  void openPage(<InputPage load={load} />, { title: kind.label });

function InputPage({ load }: { load: () => Promise<ChartMethod> }) {
  const [method, setMethod] = useState<ChartMethod>();
  const [failed, setFailed] = useState(false);
  const start = useCallback(() => {
    setFailed(false);
    load().then(setMethod, () => setFailed(true));
  }, [load]);
  useEffect(start, [start]);
  useEffect(() => {
    if (!method?.prepare) return;
    const timer = setTimeout(method.prepare, 500); // the page itself comes first
    return () => clearTimeout(timer);
  }, [method]);

  if (method) return <method.InputPage start={(input, other = method) => openChart(other, input)} />;
  return <Page>{failed ? <LoadFailure text="请检查网络后重试" onRetry={start} /> : <Loading />}</Page>;
}

let opening = false;

/** Opens a saved chart as it was, bound to its record. Says why when it can't be opened. A double click opens it once. */
export async function openChartRecord(record: ChartRecord, { readOnly = false } = {}): Promise<boolean> {
  if (opening) return false;
  opening = true;
  const entry = methodOf(record.shuShuType);
  try {
    const method = await entry.load();
    const { input, chart } = await method.fromRecord(record);
    return await openChart(method, input, {
      chart: chart ?? (await method.cast(input)),
      recordId: record.id,
      readOnly,
    });
  } catch (error) {
    log.warn('打开卦象失败', error);
    ToastService.error(`打开卦象失败：${error instanceof CastingRefusal ? error.message : '无法恢复数据'}`);
    return false;
  } finally {
    opening = false;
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
export async function openChartFromRecordCard({ recordId, method, params = [], readOnly }: RecordCardTarget) {
  const record = recordId ? chartRecords.findById(recordId) : undefined;
  if (record) return openChartRecord(record, { readOnly });
  if (method.trim() === '太乙神数') {
    void openPage(<TaiyiChartPage />);
    return true;
  }
  const school = ['道家', '江氏'].find((name) => params.some((text) => text.includes(name)));
  const entry = methodNamed(method.includes('（') ? method : `${method.trim()}（${school}）`);
  if (entry) openMethod(entry);
  return entry !== undefined;
}
