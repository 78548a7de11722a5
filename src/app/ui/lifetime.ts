/** Owns what must end with a screen: timers, listeners, streams and other resources. Releases the newest first. */
export class Lifetime {
  ended = false;
  private readonly cleanups: (() => void)[] = [];

  after(ms: number, step: () => void) {
    const timer = setTimeout(() => {
      cancel();
      step();
    }, ms);
    const cancel = this.onEnd(() => clearTimeout(timer));
    return cancel;
  }

  every(ms: number, step: () => void) {
    const timer = setInterval(step, ms);
    return this.onEnd(() => clearInterval(timer));
  }

  listen<E extends Event>(
    target: EventTarget,
    type: string,
    step: (event: E) => void,
    options?: AddEventListenerOptions,
  ) {
    target.addEventListener(type, step as EventListener, options);
    return this.onEnd(() => target.removeEventListener(type, step as EventListener, options));
  }

  /** Registers a cleanup function. Returns a function that runs it earlier. */
  onEnd(release: () => void): () => void {
    if (this.ended) {
      release();
      return release;
    }
    this.cleanups.push(release);
    return () => {
      const index = this.cleanups.indexOf(release);
      if (index < 0) return;
      this.cleanups.splice(index, 1);
      release();
    };
  }

  end() {
    this.ended = true;
    while (this.cleanups.length) this.cleanups.pop()!();
  }
}
