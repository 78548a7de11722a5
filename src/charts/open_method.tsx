import { useEffect } from 'react';
import { whenIdle } from '../app/idle';
import { AwaitPage } from '../app/shell/lazy_page';
import { openPage } from '../app/shell/open';
import type { ChartMethod } from './chart_page/chart_method';
import { openChart } from './chart_page/open_chart';
import type { MethodEntry } from './methods';

/** Opens the input page of a method. */
export const openMethod = ({ code, kind }: MethodEntry) =>
  void openPage(
    <AwaitPage resource={code}>{(method) => <InputPage method={method} />}</AwaitPage>,
    {
      title: kind.label,
      needs: code,
    },
  );

function InputPage({ method }: { method: ChartMethod }) {
  useEffect(() => method.warmUp && whenIdle(method.warmUp), [method]);
  return (
    <method.InputPage
      start={(input, person, other = method) => openChart(other, input, { person })}
    />
  );
}
