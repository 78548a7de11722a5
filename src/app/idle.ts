/** Takes a step in the first moment in which nobody needs the processor, unless it is called off by what this gives. */
export function whenIdle(step: () => void) {
  if (!('requestIdleCallback' in window)) {
    const timer = setTimeout(step, 50);
    return () => clearTimeout(timer);
  }
  const request = requestIdleCallback(() => step());
  return () => cancelIdleCallback(request);
}
