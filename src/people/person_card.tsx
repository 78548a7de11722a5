import { confirmDialog } from '../app/shell/dialogs';
import { IconButton } from '../app/ui/button';
import { ToastService } from '../app/ui/toast';
import { type BirthRecord, birthRecords } from './birth_records';
import styles from './person_card.module.css';
import { openPersonForm } from './person_form';
import { GenderBadge, GroupBadge } from './person_marks';

interface PersonCardProps {
  person: BirthRecord;
  onOpen: (person: BirthRecord) => void;
}

/** A stored person in the library; a tap opens everything known of them. */
export function PersonCard({ person, onOpen }: PersonCardProps) {
  const { name, gender, category, BaZi, birthTimeText, notes } = person;
  return (
    <article className={styles.card}>
      <header className={styles.head}>
        <div className={styles.who}>
          <button type="button" className={styles.open} onClick={() => onOpen(person)}>
            {name}
          </button>
          <GenderBadge gender={gender} />
          <GroupBadge name={category} />
        </div>
        <span className={styles.tools}>
          <IconButton icon="edit" size={18} label={`编辑 ${name}`} onClick={() => openPersonForm(person)} />
          <IconButton icon="trash" size={18} label={`删除 ${name}`} onClick={() => confirmDeletePerson(person)} />
        </span>
      </header>
      {(BaZi || birthTimeText) && (
        <div className={styles.facts}>
          {BaZi && (
            <p className={styles.pillars}>
              {BaZi.split(' ').map((pillar, i) => (
                <span key={i}>
                  {pillar[0]}
                  <br />
                  {pillar.slice(1)}
                </span>
              ))}
            </p>
          )}
          {birthTimeText && (
            <p>
              {birthTimeText.split(' ').map((line) => (
                <span key={line}>{line}</span>
              ))}
            </p>
          )}
        </div>
      )}
      {notes && <p className={styles.notes}>{notes}</p>}
    </article>
  );
}

async function confirmDeletePerson({ id, name }: BirthRecord) {
  const text = `确定要删除 ${name} 的记录吗？此操作无法撤销。`;
  if (!(await confirmDialog({ title: '确认删除', text, yes: '删除', danger: true }))) return;
  if (await birthRecords.delete(id)) ToastService.success('删除成功');
  else ToastService.error(birthRecords.failureText('删除失败'));
}
