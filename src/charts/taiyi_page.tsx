import { useState } from 'react';
import { Page } from '../app/shell/page';
import { PillTabs } from '../app/ui/pill_tabs';
import { EmptyState } from '../app/ui/status';
import { KnowledgeCard } from './knowledge/knowledge_card';

/** 太乙神数 can't be cast yet. Only record cards of other users link here. */
export function TaiyiChartPage() {
  const [tab, setTab] = useState(1);
  return (
    <Page
      title="太乙神数"
      header={<PillTabs tabs={['解读', '排盘', '笔记']} selected={tab} onSelect={setTab} />}
    >
      {tab === 0 && <KnowledgeCard />}
      {tab === 1 && <EmptyState icon="taiji" title="这里啥也没有啊" />}
      {tab === 2 && <EmptyState icon="note" title="还没有笔记" text="有了排盘才能写笔记" />}
    </Page>
  );
}
