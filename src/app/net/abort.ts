/**
 * Takes a step with a signal that ends as soon as one of the given ones does. Browsers from before 2024 have no such signal
 * of their own. Nothing is left behind: one of them may outlive hundreds of steps.
 */
export async function withAnySignal<T>(
  signals: readonly (AbortSignal | undefined)[],
  step: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const controller = new AbortController();
  for (const signal of signals) {
    const onAbort = () => controller.abort(signal?.reason);
    if (signal?.aborted) onAbort();
    else signal?.addEventListener('abort', onAbort, { signal: controller.signal });
  }
  try {
    return await step(controller.signal);
  } finally {
    controller.abort();
  }
}

/** Waits no longer than the signal lets it; what was waited for may still go on. */
export function abortable<T>(work: Promise<T>, signal?: AbortSignal): Promise<T> {
  if (!signal) return work;
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop);
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}

/** Ends a request from which nothing has come for so many milliseconds. */
export class InactivityTimeout {
  private readonly controller = new AbortController();
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly timeoutMs: number,
    private readonly reason?: Error,
  ) {
    this.restart();
  }

  get signal() {
    return this.controller.signal;
  }

  /** To be called whenever something comes. */
  restart() {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.abort(this.reason), this.timeoutMs);
  }

  abort(reason?: Error) {
    this.controller.abort(reason);
  }

  clear() {
    clearTimeout(this.timer);
  }
}
