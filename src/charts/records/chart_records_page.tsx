import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { pickOption } from '../../app/shell/dialogs';
import { openPage } from '../../app/shell/open';
import { Page } from '../../app/shell/page';
import { Button, IconButton } from '../../app/ui/button';
import { SearchField } from '../../app/ui/field';
import { FilterPanelLayout } from '../../app/ui/filter_panel_layout';
import { UnreadableEntriesNotice } from '../../app/ui/status';
import { isWide, useLayout } from '../../app/ui/use_layout';
import { VirtualList } from '../../app/ui/virtual_list';
import { chartRecords } from './chart_record_store';
import { runExport, runImport } from './import_export_actions';
import { EmptyRecordList, SavedRecordCard } from './record_cards';
import { FilterChoices, openRecordFilter } from './record_filter';
import { RecordListState } from './record_list_state';

export const openChartRecords = () => openPage(<ChartRecordsPage />, { title: '学习记录' });

/** The list of saved charts, with search, filters, export and import. */
export const ChartRecordsPage = observer(function ChartRecordsPage() {
  const [state] = useState(() => new RecordListState());
  return isWide(useLayout()) ? <WideRecords state={state} /> : <PhoneRecords state={state} />;
});

const PhoneRecords = observer(function PhoneRecords({ state }: { state: RecordListState }) {
  return (
    <Page
      title="记录"
      actions={
        <>
          <IconButton icon="more" label="更多" onClick={openMore} />
          <IconButton
            icon="filter"
            label="筛选"
            aria-pressed={state.hasFilter}
            onClick={() => openRecordFilter(state)}
          />
        </>
      }
      header={<SearchField value={state.search} onChange={state.setSearch} placeholder="搜索..." />}
    >
      <UnreadableEntriesNotice count={chartRecords.unreadableCount} />
      <Records state={state} />
    </Page>
  );
});

async function openMore() {
  const action = await pickOption('更多', [
    { value: runExport, label: '导出记录', hint: '导出所有排盘记录到文件' },
    { value: runImport, label: '导入记录', hint: '从文件导入排盘记录' },
  ]);
  await action?.();
}

const WideRecords = observer(function WideRecords({ state }: { state: RecordListState }) {
  const { filteredRecords, filter, hasFilter } = state;
  return (
    <Page width="full">
      <FilterPanelLayout
        icon="filter"
        title="筛选"
        panelActions={
          hasFilter && (
            <Button variant="text" onClick={() => state.setFilter({})}>
              清空
            </Button>
          )
        }
        panel={<FilterChoices state={state} filter={filter} onChange={state.setFilter} />}
        tools={
          <>
            <SearchField
              value={state.search}
              onChange={state.setSearch}
              placeholder="搜索记录..."
            />
            <IconButton icon="upload" label="导出记录" onClick={runExport} />
            <IconButton icon="download" label="导入记录" onClick={runImport} />
          </>
        }
        count={filteredRecords.length ? `共 ${filteredRecords.length} 条记录` : '暂无记录'}
      >
        <UnreadableEntriesNotice count={chartRecords.unreadableCount} />
        <Records state={state} />
      </FilterPanelLayout>
    </Page>
  );
});

const Records = observer(function Records({ state }: { state: RecordListState }) {
  if (!state.filteredRecords.length) return <EmptyRecordList state={state} />;
  return (
    <VirtualList
      items={state.filteredRecords}
      keyOf={(record) => record.id}
      itemHeight={92}
      columnWidth={340}
      query={state.query}
      gap={12}
    >
      {(record) => <SavedRecordCard record={record} />}
    </VirtualList>
  );
});
