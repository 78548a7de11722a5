/** Runs a step that only one tab may take at a time. On plain http pages the browser has no such lock: there it just runs. */
export function oneTabAtATime<T>(name: string, step: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  return locks ? (locks.request(name, step) as Promise<T>) : step();
}
