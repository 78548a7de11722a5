/** Whether the device had no room. Browsers say so by a name, or only within the text of an error. */
export const isQuotaExceeded = (error: unknown) =>
  error instanceof Error && (error.name === 'QuotaExceededError' || /NO_SPACE|full disk/i.test(error.message));

/** Why the device did not keep something, where the user can do something about it. */
export const storageErrorText = (error: unknown, otherwise: string) =>
  isQuotaExceeded(error) ? '设备存储空间已满，更改未能保存，请清理空间后重试' : otherwise;

/**
 * Gives up files that the service worker keeps only to save downloads: first those that were once needed, then the
 * application itself. False when there are none.
 */
export async function evictCaches(): Promise<boolean> {
  const names: string[] = (await globalThis.caches?.keys().catch(() => [])) ?? [];
  const evicted = names.includes('used') ? ['used'] : names;
  const deleted = await Promise.all(evicted.map((name) => caches.delete(name).catch(() => false)));
  return deleted.includes(true);
}
