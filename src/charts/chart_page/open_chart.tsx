import { log } from '../../app/log';
import { openPage } from '../../app/shell/open';
import { promptToSave } from '../../app/shell/save_prompt';
import { ToastService } from '../../app/ui/toast';
import { currentLayout, isWide } from '../../app/ui/use_layout';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { CastingError, OUT_OF_RANGE_MESSAGE } from '../casting/casting_error';
import type { ChartMethod } from './chart_method';
import { SecondTabbar } from './second_tabbar';
import { type OpenOptions, SecondTabbarState } from './second_tabbar_state';

/** Casts a chart and opens its page. Resolves to false if casting fails. */
export async function openChart(
  method: ChartMethod,
  input: unknown,
  options?: OpenOptions,
): Promise<boolean> {
  let state: SecondTabbarState;
  try {
    state = new SecondTabbarState(method, input, options);
  } catch (error) {
    log.warn(`排盘失败: ${method.title}`, error);
    if (error instanceof CastingError) ToastService[error.kind](error.message);
    else if (error instanceof RangeError) ToastService.error(OUT_OF_RANGE_MESSAGE);
    else ToastService.error('排盘失败，请检查所填内容');
    return false;
  }
  void openPage(<SecondTabbar state={state} />, {
    title: method.title,
    onBack: () => confirmLeave(state),
  });
  return true;
}

/** Asks before a chart with unsaved changes is closed. Resolves to false when the user stays. */
export const confirmLeave = (state: SecondTabbarState) => state.confirmLeave(promptToSaveChart);

const promptToSaveChart = (turnedFrom?: LocalDateTime) => {
  const question = isWide(currentLayout())
    ? '当前卦象尚未保存，是否保存后再返回？'
    : '是否保存记录？';
  return promptToSave(
    turnedFrom
      ? `${question}将按录入的时间 ${turnedFrom.longDateText} ${turnedFrom.clockText} 保存。`
      : question,
  );
};
