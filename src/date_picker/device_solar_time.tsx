import {
  currentPosition,
  lastKnownPosition,
  type Position,
  PositionError,
  type PositionErrorReason,
} from '../app/platform/geolocation';
import { DialogCard } from '../app/shell/dialogs';
import { useClose } from '../app/shell/layers';
import { openDialog } from '../app/shell/open';
import { Button } from '../app/ui/button';
import { ToastService } from '../app/ui/toast';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { trueSolarTime } from '../calendar_core/core/true_solar_time';

const TIMEOUT_MS = 20_000;

const ERROR_MESSAGES: Record<PositionErrorReason, string> = {
  insecure: '浏览器只在 https 地址提供位置信息',
  denied: '位置权限被拒绝',
  blocked: '位置权限被永久拒绝，请在设置中开启',
  unavailable: '请开启位置服务',
  timeout: '获取位置失败: 等待超时，请稍后再试',
};

/**
 * Returns the current true solar time at the device's position, or undefined on failure. Notifies
 * the user of progress and errors. Once `isActive` returns false, the user has left, and no more
 * messages are shown.
 */
export async function fetchCurrentTrueSolarTime(
  isActive = () => true,
): Promise<LocalDateTime | undefined> {
  ToastService.info('正在获取位置信息...');
  try {
    const { position, warning } = await locateWithFallback();
    if (!isActive()) return undefined;
    const time = trueSolarTime(LocalDateTime.now(), position.longitude);
    if (warning) ToastService.warning(warning);
    else ToastService.success('已更新为当前日期和真太阳时');
    return time;
  } catch (error) {
    if (isActive()) showError(error);
    return undefined;
  }
}

/** Returns the current position, or the last known one with a warning if that fails. */
async function locateWithFallback(): Promise<{ position: Position; warning?: string }> {
  try {
    return { position: await currentPosition(TIMEOUT_MS) };
  } catch (error) {
    const reason = error instanceof PositionError ? error.reason : 'unavailable';
    const last =
      reason === 'denied' || reason === 'blocked' ? undefined : await lastKnownPosition();
    if (!last) throw error;
    return {
      position: last,
      warning: `获取当前位置${reason === 'timeout' ? '超时' : '失败'}，已使用上次已知位置`,
    };
  }
}

function showError(error: unknown) {
  if (!(error instanceof PositionError)) {
    ToastService.error(`获取真太阳时失败: ${error instanceof Error ? error.message : error}`);
    return;
  }
  ToastService.error(ERROR_MESSAGES[error.reason]);
  if (error.reason === 'blocked') {
    void openDialog(<LocationPermissionDialog />, { label: '需要位置权限' });
  }
}

function LocationPermissionDialog() {
  const close = useClose();
  return (
    <DialogCard title="需要位置权限" buttons={<Button onClick={() => close()}>知道了</Button>}>
      请在系统设置中授予位置权限
    </DialogCard>
  );
}
