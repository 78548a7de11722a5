import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { DialogCard } from '../../app/shell/dialogs';
import { useClose } from '../../app/shell/layers';
import { openSheet } from '../../app/shell/open';
import { Button } from '../../app/ui/button';
import styles from './record_filter.module.css';
import type { RecordFilter, RecordListState } from './record_list_state';

interface FilterChoicesProps {
  state: RecordListState;
  filter: RecordFilter;
  onChange: (filter: RecordFilter) => void;
}

/** Filters by method and group. Tapping a selected one clears it. */
export const FilterChoices = observer(function FilterChoices({
  state,
  filter,
  onChange,
}: FilterChoicesProps) {
  const row = (title: string, names: readonly string[], key: keyof RecordFilter) => (
    <fieldset className={styles.row}>
      <legend>{title}</legend>
      {names.map((name) => {
        const pressed = filter[key] === name;
        return (
          <button
            key={name}
            type="button"
            aria-pressed={pressed}
            onClick={() => onChange({ ...filter, [key]: pressed ? undefined : name })}
          >
            {name}
          </button>
        );
      })}
    </fieldset>
  );
  return (
    <>
      {row('预测术', state.methods, 'method')}
      {row('分组', state.groups, 'group')}
    </>
  );
});

export async function openRecordFilter(state: RecordListState) {
  const filter = await openSheet<RecordFilter>(<RecordFilterSheet state={state} />, {
    label: '筛选记录',
  });
  if (filter) state.setFilter(filter);
}

function RecordFilterSheet({ state }: { state: RecordListState }) {
  const close = useClose();
  const [filter, setFilter] = useState<RecordFilter>({ ...state.filter });
  return (
    <DialogCard
      title="筛选记录"
      width={640}
      closable
      buttons={
        <Button variant="primary" onClick={() => close(filter)}>
          应用筛选
        </Button>
      }
    >
      <FilterChoices state={state} filter={filter} onChange={setFilter} />
    </DialogCard>
  );
}
