import { confirmDialog } from '../app/shell/dialogs';
import { LocalDateTime } from '../calendar_core/core/local_date_time';

/**
 * Asks the user to confirm a year with possibly wrong or missing digits: 198, 2985, 8507. 0 means
 * unknown.
 */
export async function confirmUnlikelyYear(...years: number[]): Promise<boolean> {
  const latest = LocalDateTime.now().year + 100;
  const unlikely = years.find((year) => year > 0 && (year < 1000 || year > latest));
  if (!unlikely) return true;
  return confirmDialog({
    title: `年份是公元${unlikely}年吗？`,
    text: '年份可能没有写对',
    confirmLabel: '是',
    cancelLabel: '修改',
  });
}
