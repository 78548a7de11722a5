import { confirmDialog } from '../app/shell/dialogs';
import { restoreEach } from '../app/shell/unsaved_work';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { isAlreadySaved } from './chart_page/is_already_saved';
import { unsavedChart } from './chart_page/unsaved_chart';
import { methodOf } from './methods';
import { openFromRecord } from './open_record';
import { ChartRecord } from './records/chart_record';
import { recordSummary } from './records/record_summary';

/** In seconds: whoever lost the page in the middle of something comes back within this time. */
const DISPOSABLE_AFTER_SECONDS = 3600;

const DISCARD_DIALOG = {
  title: '删除无法恢复的卦象？',
  text: '保留时，下次打开应用会再试一次。',
  confirmLabel: '删除',
  cancelLabel: '保留',
  danger: true,
};

/** Goes on with the charts that were open and unsaved when a window closed, one after another. */
export const restoreUnsavedCharts = () =>
  restoreEach(unsavedChart, async (left, unsavedWork) => {
    const record = ChartRecord.fromJson({ ...left.record, notes: left.note?.note });
    if (isDisposable(record) || (await isAlreadySaved(left))) return unsavedWork.clear();
    const { isSaved, isCastAnew } = left;
    const recordId = isSaved || isCastAnew ? record.id : undefined;
    const { failure } = await openFromRecord(record, { recordId, isCastAnew, unsavedWork });
    const isDamaged = failure && methodOf(record.shuShuType).code.value; // not just without a network
    if (isDamaged && (await confirmDialog(DISCARD_DIALOG))) await unsavedWork.clear();
  });

/** Whether an old unsaved chart holds nothing of the user's: no note, name or question, and no thrown coins. */
function isDisposable(record: ChartRecord) {
  const isOwn = record.notes || record.guaZhu || record.qiGuaShiXiang || recordSummary(record).includes('在线摇卦');
  return !isOwn && LocalDateTime.now().secondsSince(record.savedTime) > DISPOSABLE_AFTER_SECONDS;
}
