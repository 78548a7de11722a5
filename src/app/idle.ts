/** Runs a callback as soon as the browser is idle. Returns a function that cancels it. */
export function whenIdle(step: () => void) {
  if (!('requestIdleCallback' in window)) {
    const timer = setTimeout(step, 50);
    return () => clearTimeout(timer);
  }
  const request = requestIdleCallback(() => step());
  return () => cancelIdleCallback(request);
}
