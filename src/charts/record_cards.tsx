import type { ReactNode } from 'react';
import { IconButton } from '../app/ui/button';
import { confirmDialog } from '../app/ui/dialogs';
import { Icon } from '../app/ui/icon';
import { ToastService } from '../app/ui/toast';
import { type ChartRecord, chartRecords } from '../people/chart_records';
import { MethodEmblem } from './method_emblem';
import { openChartRecord } from './open_method';
import styles from './record_cards.module.css';
import { matterOrDefault, recordSummary } from './record_summary';

/** A saved chart in a list: a tap opens it, the button deletes it after a question. */
export function SavedRecordCard({ record }: { record: ChartRecord }) {
  return (
    <RecordCard
      record={record}
      corner={<IconButton icon="trash" size={20} label="删除" onClick={() => confirmDeleteChartRecord(record)} />}
      onClick={() => openChartRecord(record)}
    />
  );
}

/** A saved chart among which the user chooses one. */
export function PickableRecordCard({ chosen, ...card }: { record: ChartRecord; chosen: boolean; onClick: () => void }) {
  const mark = <span className={styles.circle}>{chosen && <Icon name="check" size={16} />}</span>;
  return <RecordCard {...card} pressed={chosen} corner={mark} />;
}

interface RecordCardProps {
  record: ChartRecord;
  corner: ReactNode;
  pressed?: boolean;
  onClick: () => void;
}

function RecordCard({ record, corner, pressed, onClick }: RecordCardProps) {
  const { shuShuType, qiGuaTime, savedTime } = record;
  const [year, month, day] = qiGuaTime.dateText.split('-');
  return (
    <article className={styles.card} data-pressed={pressed || undefined}>
      <MethodEmblem kind={shuShuType} size={40} />
      <div className={styles.content}>
        <header>
          <button type="button" className={styles.open} aria-pressed={pressed} onClick={onClick}>
            {matterOrDefault(record)}
          </button>
          <span className={styles.corner}>{corner}</span>
        </header>
        <div className={styles.facts}>
          <p className={styles.chips}>
            {recordSummary(record).map((text, i) => (
              <span key={i}>{text}</span>
            ))}
          </p>
          <p className={styles.time}>
            {year}年{month}月{day}日<span>{qiGuaTime.timeText.slice(0, 5)}</span>
          </p>
        </div>
        <footer>
          <Icon name="clock" size={13} />
          <time>{savedTime.minuteText}</time>
          <span className={styles.kind}>{shuShuType.label}</span>
        </footer>
      </div>
    </article>
  );
}

async function confirmDeleteChartRecord(record: ChartRecord) {
  const text = `确定要删除"${matterOrDefault(record)}"记录吗？此操作无法撤销。`;
  if (!(await confirmDialog({ title: '确认删除', text, yes: '删除', danger: true }))) return;
  if (await chartRecords.delete(record.id)) ToastService.success('记录已删除');
  else ToastService.error(chartRecords.failureText('删除失败'));
}
