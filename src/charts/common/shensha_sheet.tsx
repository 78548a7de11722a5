import { useClose } from '../../app/shell/layers';
import { openDialog } from '../../app/shell/open';
import { Button } from '../../app/ui/button';
import { DialogCard } from '../../app/ui/dialogs';
import styles from './shensha_sheet.module.css';

export interface ShenshaGroup {
  title: string;
  /** 驿马-寅 */
  items: readonly string[];
}

/** Lists the shensha of a casting moment by what they are counted from. */
export const openShenshaSheet = (groups: readonly ShenshaGroup[]) =>
  openDialog(<ShenshaSheet groups={groups} />, { label: '神煞详情' });

function ShenshaSheet({ groups }: { groups: readonly ShenshaGroup[] }) {
  const close = useClose();
  return (
    <DialogCard title="神煞详情" width={520} buttons={<Button onClick={() => close()}>关闭</Button>}>
      {groups.map(({ title, items }) => (
        <section key={title} className={styles.group}>
          <h3>{title}</h3>
          {items.length > 0 ? (
            <ul>
              {items.map((item) => (
                <li key={item}>{item}</li>
              ))}
            </ul>
          ) : (
            <p>无</p>
          )}
        </section>
      ))}
    </DialogCard>
  );
}
