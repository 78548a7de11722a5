/**
 * Runs a task with a signal that aborts as soon as one of the given ones does. Browsers from before
 * 2024 lack `AbortSignal.any`. Leaves no listeners behind, since a signal may outlive hundreds of
 * tasks.
 */
export async function withAnySignal<T>(
  signals: readonly (AbortSignal | undefined)[],
  task: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const controller = new AbortController();
  for (const signal of signals) {
    const onAbort = () => controller.abort(signal?.reason);
    if (signal?.aborted) onAbort();
    else signal?.addEventListener('abort', onAbort, { signal: controller.signal });
  }
  try {
    return await task(controller.signal);
  } finally {
    controller.abort();
  }
}

/** Rejects as soon as the signal aborts. The promise's own work may continue. */
export function abortable<T>(promise: Promise<T>, signal?: AbortSignal): Promise<T> {
  if (!signal) return promise;
  return new Promise((resolve, reject) => {
    const onAbort = () => reject(signal.reason);
    if (signal.aborted) onAbort();
    signal.addEventListener('abort', onAbort);
    promise.then(resolve, reject).finally(() => signal.removeEventListener('abort', onAbort));
  });
}

/** Aborts a request from which no data has arrived for `timeoutMs`. */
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

  /** Call it whenever data arrives. */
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
