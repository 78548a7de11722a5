import { ToastService } from '../app/ui/toast';
import type { BirthRecord } from '../people/birth_records';
import type { ChartMethod } from './chart_page/chart_method';
import { SecondTabbarState } from './chart_page/second_tabbar_state';
import { type ChartOwner, ownerOfPerson } from './forms/chart_owner';
import { correctedClient, isBirthChart, withYearOf } from './records/chart_client';
import type { ChartRecord } from './records/chart_record';

/**
 * A saved chart shows the birth that it was cast for. If the library has corrected that birth since, this offers to cast
 * the chart by the new data; `show` then puts it in the place of the open one. The note stays.
 */
export function offerRecast(
  record: ChartRecord,
  open: SecondTabbarState,
  show: (corrected: SecondTabbarState) => unknown,
) {
  const client = open.recordId && !open.readOnly && !open.notes.changed && correctedClient(record);
  if (!client) return;
  const run = async () => {
    if (open.life.ended || (open.notes.changed && !(await open.notes.store()))) return;
    const input = await updatedInput(open.method, record, client);
    show(
      new SecondTabbarState(open.method, input, await open.method.cast(input), {
        recordId: record.id,
        rules: record.rules,
        person: client,
        isCastAnew: true,
      }),
    );
  };
  const step = { label: '按命库排盘', run, life: open.life };
  ToastService.show('此盘的出生资料与命库不同', { step, position: 'bottom' }); // the head of the chart shows whose it is
}

/** What the user would enter today: the same, with the client's present data. */
async function updatedInput(method: ChartMethod, record: ChartRecord, client: BirthRecord) {
  if (!isBirthChart(record)) return (await method.fromRecord(withYearOf(client, record))).input;
  const { input } = await method.fromRecord(record);
  const known = Object.entries(ownerOfPerson(client)).filter(([, value]) => value !== undefined);
  return { ...(input as ChartOwner), ...Object.fromEntries(known) };
}
