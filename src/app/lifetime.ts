/**
 * Owns what must end with a screen: timers, listeners, streams and other resources. Releases the
 * newest first.
 */
export class Lifetime {
  ended = false;
  private readonly cleanups: (() => void)[] = [];

  after(ms: number, callback: () => void) {
    const timer = setTimeout(() => {
      cancel();
      callback();
    }, ms);
    const cancel = this.onEnd(() => clearTimeout(timer));
    return cancel;
  }

  every(ms: number, callback: () => void) {
    const timer = setInterval(callback, ms);
    return this.onEnd(() => clearInterval(timer));
  }

  listen<E extends Event>(
    target: EventTarget,
    type: string,
    listener: (event: E) => void,
    options?: AddEventListenerOptions,
  ) {
    target.addEventListener(type, listener as EventListener, options);
    return this.onEnd(() => target.removeEventListener(type, listener as EventListener, options));
  }

  /** Registers a cleanup function. Returns a function that runs it earlier. */
  onEnd(cleanup: () => void): () => void {
    if (this.ended) {
      cleanup();
      return cleanup;
    }
    this.cleanups.push(cleanup);
    return () => {
      const index = this.cleanups.indexOf(cleanup);
      if (index < 0) return;
      this.cleanups.splice(index, 1);
      cleanup();
    };
  }

  end() {
    this.ended = true;
    while (this.cleanups.length) this.cleanups.pop()!();
  }
}
