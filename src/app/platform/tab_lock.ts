/**
 * Runs a step that only one tab may take at a time. Browsers have no such lock on plain http pages, and refuse it where
 * they keep nothing for the site: there it just runs.
 */
export async function withTabLock<T>(name: string, step: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  const canLock = await locks?.query().then(
    () => true,
    () => false,
  );
  return canLock ? (locks.request(name, step) as Promise<T>) : step();
}
