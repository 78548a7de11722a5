/** Whether the device is full. Browsers report it by the error's name, or only in its message. */
export const isQuotaExceeded = (error: unknown) =>
  error instanceof Error &&
  (error.name === 'QuotaExceededError' || /NO_SPACE|full disk/i.test(error.message));

/** Returns why the device didn't store something if the user can fix it, or else `fallback`. */
export const storageErrorText = (error: unknown, fallback: string) =>
  isQuotaExceeded(error) ? '设备存储空间已满，更改未能保存，请清理空间后重试' : fallback;

/**
 * Deletes files that the service worker has cached only to save downloads: first those cached on
 * demand, then the application itself. Resolves to false if there are none.
 */
export async function evictCaches(): Promise<boolean> {
  const names: string[] = (await globalThis.caches?.keys().catch(() => [])) ?? [];
  const evicted = names.includes('used') ? ['used'] : names;
  const deleted = await Promise.all(evicted.map((name) => caches.delete(name).catch(() => false)));
  return deleted.includes(true);
}
