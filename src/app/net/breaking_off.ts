/** Ends as soon as one of the signals does. Browsers from before 2024 have no such signal of their own. */
export function whicheverEnds(...signals: AbortSignal[]): AbortSignal {
  const end = new AbortController();
  for (const signal of signals) {
    const pass = () => end.abort(signal.reason);
    if (signal.aborted) pass();
    else signal.addEventListener('abort', pass, { signal: end.signal });
  }
  return end.signal;
}

/** Waits no longer than the signal lets it; what was waited for may still go on. */
export function unlessBrokenOff<T>(work: Promise<T>, signal?: AbortSignal): Promise<T> {
  if (!signal) return work;
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop);
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}
