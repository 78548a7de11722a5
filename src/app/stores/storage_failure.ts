/** Why the device did not keep something, where the user can do something about it. */
export const storageFailureText = (error: unknown, otherwise: string) =>
  (error as Error)?.name === 'QuotaExceededError' ? '设备存储空间已满，未能保存，请清理空间后重试' : otherwise;
