import { useState } from 'react';
import { DialogCard } from '../../app/shell/dialogs';
import { useClose } from '../../app/shell/layers';
import { openSheet } from '../../app/shell/open';
import { Button } from '../../app/ui/button';
import { OrderRows } from '../../app/ui/order_rows';
import type { DiscoverTab } from './discover_state';

/** Lets the user put the tabs in order; the first one stays. Completes with all of them, or nothing. */
export const pickTabOrder = (tabs: DiscoverTab[]) =>
  openSheet<DiscoverTab[]>(<TabOrder tabs={tabs} />, { label: '调整标签顺序' });

function TabOrder({ tabs: [first, ...others] }: { tabs: DiscoverTab[] }) {
  const close = useClose();
  const [tabs, setTabs] = useState(others);
  const move = (name: string, by: number) => {
    const from = tabs.findIndex((tab) => tab.name === name);
    const to = Math.min(Math.max(from + by, 0), tabs.length - 1);
    setTabs(tabs.toSpliced(from, 1).toSpliced(to, 0, tabs[from]));
  };
  return (
    <DialogCard
      title="调整标签顺序"
      width={480}
      buttons={
        <>
          <Button onClick={() => close()}>取消</Button>
          <Button kind="primary" onClick={() => close([first, ...tabs])}>
            保存
          </Button>
        </>
      }
    >
      <OrderRows names={tabs.map(({ name }) => name)} onMove={move} />
    </DialogCard>
  );
}
