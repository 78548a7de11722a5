import { observer } from 'mobx-react-lite';
import { useRef, useState } from 'react';
import { openPage } from '../app/shell/open';
import { Page } from '../app/shell/page';
import { Button, IconButton } from '../app/ui/button';
import { SearchField } from '../app/ui/field';
import { FilterPanelLayout } from '../app/ui/filter_panel_layout';
import { Icon } from '../app/ui/icon';
import { scrollBehavior } from '../app/ui/reduced_motion';
import { EmptyState, UnreadableEntriesNotice } from '../app/ui/status';
import { isWide, useLayout } from '../app/ui/use_layout';
import { VirtualList } from '../app/ui/virtual_list';
import { type BirthRecord, birthRecords } from './birth_records';
import { openGroupListEditor } from './group_list_editor';
import { PersonCard } from './person_card';
import type { PersonChartsProvider } from './person_charts_provider';
import { openPersonForm } from './person_form';
import { PersonInfoPage } from './person_info_page';
import styles from './person_library_page.module.css';
import { PersonListState } from './person_list_state';

/** Opens the library of people, with their charts. */
export const openPersonLibrary = (charts: PersonChartsProvider) =>
  openPage(<PersonLibraryPage charts={charts} />, { title: '我的命库' });

interface LibraryProps {
  state: PersonListState;
  charts: PersonChartsProvider;
}

/** All stored people by group: with tabs on phones, and with a side panel in wide windows. */
const PersonLibraryPage = observer(function PersonLibraryPage({
  charts,
}: Pick<LibraryProps, 'charts'>) {
  const [state] = useState(() => new PersonListState());
  const Library = isWide(useLayout()) ? WideLibrary : PhoneLibrary;
  return <Library state={state} charts={charts} />;
});

const PhoneLibrary = observer(function PhoneLibrary({ state, charts }: LibraryProps) {
  const [searching, setSearching] = useState(state.search !== '');
  const touch = useRef({ x: 0, y: 0 });
  const toggleSearch = () => {
    state.setSearch('');
    setSearching(!searching);
  };
  return (
    <Page
      actions={
        <>
          <IconButton icon="folder" label="管理分组" onClick={openGroupListEditor} />
          <IconButton
            icon={searching ? 'close' : 'search'}
            label={searching ? '结束搜索' : '搜索'}
            onClick={toggleSearch}
          />
        </>
      }
      header={
        <>
          {searching && (
            <SearchField
              value={state.search}
              onChange={state.setSearch}
              placeholder="搜索人物..."
              autoFocus
            />
          )}
          <GroupTabs state={state} />
        </>
      }
    >
      <div
        className={styles.swiped}
        onTouchStart={({ touches }) => {
          touch.current = { x: touches[0].clientX, y: touches[0].clientY };
        }}
        onTouchEnd={({ changedTouches: { 0: end } }) => {
          const x = end.clientX - touch.current.x;
          const y = end.clientY - touch.current.y;
          if (Math.abs(x) > 60 && Math.abs(x) > 2 * Math.abs(y)) state.stepGroup(x < 0 ? 1 : -1);
        }}
      >
        <UnreadableEntriesNotice count={birthRecords.unreadableCount} />
        <People state={state} charts={charts} />
      </div>
      <button
        type="button"
        className={styles.add}
        aria-label="添加人物"
        onClick={() => openPersonForm({ group: state.groupForNewPerson })}
      >
        <Icon name="person-add" size={26} />
      </button>
    </Page>
  );
});

const GroupTabs = observer(function GroupTabs({ state }: { state: PersonListState }) {
  return (
    <nav className={styles.tabs} aria-label="分组">
      {state.groups.map((group) => (
        <button
          key={group}
          type="button"
          aria-pressed={group === state.group}
          ref={(tab) => {
            if (group === state.group) {
              tab?.scrollIntoView({
                block: 'nearest',
                inline: 'center',
                behavior: scrollBehavior(),
              });
            }
          }}
          onClick={() => state.setGroup(group)}
        >
          {group}
        </button>
      ))}
    </nav>
  );
});

const WideLibrary = observer(function WideLibrary({ state, charts }: LibraryProps) {
  const { groups, group, counts, filteredPeople } = state;
  return (
    <Page width="full">
      <FilterPanelLayout
        icon="people"
        title="分组"
        panelActions={
          <IconButton icon="edit" size={18} label="管理分组" onClick={openGroupListEditor} />
        }
        panel={
          <nav className={styles.groups} aria-label="分组">
            {groups.map((name) => (
              <button
                key={name}
                type="button"
                aria-pressed={name === group}
                onClick={() => state.setGroup(name)}
              >
                <span>{name}</span>
                <small>{counts.get(name) ?? 0}</small>
              </button>
            ))}
          </nav>
        }
        tools={
          <>
            <SearchField
              value={state.search}
              onChange={state.setSearch}
              placeholder="搜索人物..."
            />
            <Button
              variant="primary"
              icon="person-add"
              onClick={() => openPersonForm({ group: state.groupForNewPerson })}
            >
              添加人物
            </Button>
          </>
        }
        count={filteredPeople.length ? `共 ${filteredPeople.length} 位` : '暂无人物'}
      >
        <UnreadableEntriesNotice count={birthRecords.unreadableCount} />
        <People state={state} charts={charts} />
      </FilterPanelLayout>
    </Page>
  );
});

const People = observer(function People({ state, charts }: LibraryProps) {
  if (!state.filteredPeople.length) {
    return <EmptyState icon="people" title="暂无人物数据" text={emptyStateText(state)} />;
  }
  const open = ({ id }: BirthRecord) =>
    openPage(<PersonInfoPage id={id} charts={charts} />, { title: '人物信息' });
  return (
    <VirtualList
      items={state.filteredPeople}
      keyOf={(person) => person.id}
      itemHeight={150}
      columnWidth={340}
      query={state.query}
      gap={12}
    >
      {(person) => <PersonCard person={person} charts={charts} onOpen={open} />}
    </VirtualList>
  );
});

function emptyStateText({ people, search }: PersonListState): string {
  if (!people.length) return '添加后，排盘时可以直接选用。人物只留在添加时所用的设备上';
  return search ? '换个关键词试试' : '此分组还没有人物';
}
