/**
 * Runs a task that only one tab may run at a time. Browsers have no locks on plain HTTP pages, and reject them where
 * they store nothing; there, the task just runs.
 */
export async function withTabLock<T>(name: string, task: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  const canLock = await locks?.query().then(
    () => true,
    () => false,
  );
  return canLock ? (locks.request(name, task) as Promise<T>) : task();
}
