/**
 * Whether a tab with an older version may still be open, or be opened again offline. Until that is
 * ruled out, the browser keeps the service worker of the newest version waiting.
 */
export async function mayOldVersionRun(): Promise<boolean> {
  const registration = await globalThis.navigator.serviceWorker?.getRegistration();
  const isNewest = await registration?.update().then(
    () => true,
    () => false, // unknown while offline
  );
  return isNewest === false || Boolean(registration?.installing || registration?.waiting);
}
