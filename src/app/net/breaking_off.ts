/**
 * Takes a step with a signal that ends as soon as one of the given ones does. Browsers from before 2024 have no such signal
 * of their own. Nothing is left behind: one of them may outlive hundreds of steps.
 */
export async function untilOneEnds<T>(
  signals: readonly (AbortSignal | undefined)[],
  step: (end: AbortSignal) => Promise<T>,
): Promise<T> {
  const end = new AbortController();
  for (const signal of signals) {
    const pass = () => end.abort(signal?.reason);
    if (signal?.aborted) pass();
    else signal?.addEventListener('abort', pass, { signal: end.signal });
  }
  try {
    return await step(end.signal);
  } finally {
    end.abort();
  }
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

/** Ends a request from which nothing has come for so many milliseconds. */
export class SilenceWatch {
  private readonly control = new AbortController();
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly longest: number,
    private readonly reason?: Error,
  ) {
    this.restart();
  }

  get signal() {
    return this.control.signal;
  }

  /** To be called whenever something comes. */
  restart() {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.breakOff(this.reason), this.longest);
  }

  breakOff(reason?: Error) {
    this.control.abort(reason);
  }

  end() {
    clearTimeout(this.timer);
  }
}
