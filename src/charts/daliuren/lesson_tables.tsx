import type { DaliurenLesson, DaliurenTransmission } from './engine/chart_data';
import styles from './lesson_tables.module.css';

/** 三传: relative, stem, branch and general. Marks branches that are void or over a void place. */
export const TransmissionsTable = ({
  transmissions,
}: {
  transmissions: readonly DaliurenTransmission[];
}) => (
  <table className={styles.table} aria-hidden>
    <tbody>
      {transmissions.map(({ liuqin, tiangan, dizhi, guishen, istakong, iskongwang }, i) => (
        <tr key={i}>
          <td />
          <td className={styles.minor}>{liuqin}</td>
          <td>{tiangan}</td>
          <td className={styles.branch}>
            <span data-void={iskongwang || undefined}>{dizhi}</span>
          </td>
          <td>{guishen}</td>
          <td>{voidMark(istakong, tiangan)}</td>
        </tr>
      ))}
    </tbody>
  </table>
);

/** 四课, the first one on the right. */
export const LessonsTable = ({ lessons }: { lessons: readonly DaliurenLesson[] }) => (
  <table className={styles.table} aria-hidden>
    <tbody>
      {(['guishen', 'tianpan', 'dipan'] as const).map((part) => (
        <tr key={part} className={part === 'guishen' ? styles.minor : styles.lesson}>
          {lessons.map((lesson, i) => (
            <td key={i}>{lesson[part]}</td>
          ))}
        </tr>
      ))}
    </tbody>
  </table>
);

/** ⊙ for a branch over a void place, 〇 for one that is void itself and so has no stem. */
function voidMark(isOverVoidPlace: boolean, stem: string) {
  if (isOverVoidPlace) return '⊙';
  return stem ? '' : '〇';
}
