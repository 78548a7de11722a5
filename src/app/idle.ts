/** Runs a callback as soon as the browser is idle. Returns a function that cancels it. */
export function whenIdle(callback: () => void) {
  if (!('requestIdleCallback' in window)) {
    const timer = setTimeout(callback, 50);
    return () => clearTimeout(timer);
  }
  const request = requestIdleCallback(() => callback());
  return () => cancelIdleCallback(request);
}
