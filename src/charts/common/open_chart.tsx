import { log } from '../../app/log';
import { openDialog, openPage } from '../../app/shell/open';
import { ToastService } from '../../app/ui/toast';
import type { ChartMethod } from './chart_method';
import { CastingRefusal } from './rules/casting_refusal';
import { SavePrompt } from './save_prompt';
import { SecondTabbar } from './second_tabbar';
import { type LeaveAnswer, type OpenOptions, SecondTabbarState } from './second_tabbar_state';

/** Casts a chart and opens it in its tabs; completes when it is open. A chart that is at hand isn't cast again. */
export async function openChart(
  method: ChartMethod,
  input: unknown,
  { chart, ...options }: OpenOptions & { chart?: unknown } = {},
): Promise<boolean> {
  let state: SecondTabbarState;
  try {
    state = new SecondTabbarState(method, input, chart ?? (await method.cast(input)), options);
  } catch (error) {
    log.warn(`排盘失败: ${method.title}`, error);
    if (error instanceof CastingRefusal) ToastService[error.kind](error.message);
    else ToastService.error('排盘失败，请检查所填内容');
    return false;
  }
  void openPage(<SecondTabbar state={state} />, {
    title: method.title,
    onBack: () => state.confirmLeave(askToSave),
  });
  return true;
}

const askToSave = () => openDialog<LeaveAnswer>(<SavePrompt />, { label: '保存记录', transition: 'zoom' });
