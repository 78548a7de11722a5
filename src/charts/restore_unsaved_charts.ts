import { confirmDialog } from '../app/shell/dialogs';
import { restoreAllBackups } from '../app/shell/unsaved_work';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { isAlreadySaved } from './chart_page/is_already_saved';
import { createUnsavedChartBackup } from './chart_page/unsaved_chart';
import { methodOf } from './methods';
import { openFromRecord } from './open_record';
import { ChartRecord } from './records/chart_record';
import { recordSummary } from './records/record_summary';

/** Users who lost a page while working on it return within this time. */
const DISPOSABLE_AFTER_SECONDS = 3600;

const DISCARD_DIALOG = {
  title: '删除无法恢复的卦象？',
  text: '保留时，下次打开应用会再试一次。',
  confirmLabel: '删除',
  cancelLabel: '保留',
  danger: true,
};

/** Reopens charts that were unsaved when their browser tab closed, one after another. */
export const restoreUnsavedCharts = () =>
  restoreAllBackups(createUnsavedChartBackup, async (unsaved, unsavedWork) => {
    const record = ChartRecord.fromJson({ ...unsaved.record, notes: unsaved.note?.note });
    if (isDisposable(record) || (await isAlreadySaved(unsaved))) return unsavedWork.clear();
    const { isSaved, isCastAnew } = unsaved;
    const recordId = isSaved || isCastAnew ? record.id : undefined;
    const { failure } = await openFromRecord(record, { recordId, isCastAnew, unsavedWork });
    const isDamaged = failure && methodOf(record.shuShuType).code.value; // not just offline
    if (isDamaged && (await confirmDialog(DISCARD_DIALOG))) await unsavedWork.clear();
  });

/** Whether a chart is old and has no user input: no note, name, question or thrown coins. */
function isDisposable(record: ChartRecord) {
  const isOwn =
    record.notes ||
    record.guaZhu ||
    record.qiGuaShiXiang ||
    recordSummary(record).includes('在线摇卦');
  return !isOwn && LocalDateTime.now().secondsSince(record.savedTime) > DISPOSABLE_AFTER_SECONDS;
}
