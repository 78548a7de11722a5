import { useState } from 'react';
import { DialogForm } from '../../app/shell/dialogs';
import { useClose } from '../../app/shell/layers';
import { openSheet } from '../../app/shell/open';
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
    <DialogForm title="调整标签顺序" width={480} onSubmit={() => close([first, ...tabs])} submit="保存">
      <OrderRows names={tabs.map(({ name }) => name)} onMove={move} />
    </DialogForm>
  );
}
