/** Owns what must end with a screen: timers, listeners, streams and other resources. Released newest first. */
export class Lifetime {
  ended = false;
  private readonly releases: (() => void)[] = [];

  after(ms: number, step: () => void) {
    const timer = setTimeout(() => {
      cancel();
      step();
    }, ms);
    const cancel = this.own(() => clearTimeout(timer));
    return cancel;
  }

  every(ms: number, step: () => void) {
    const timer = setInterval(step, ms);
    return this.own(() => clearInterval(timer));
  }

  listen<E extends Event>(
    target: EventTarget,
    type: string,
    step: (event: E) => void,
    options?: AddEventListenerOptions,
  ) {
    target.addEventListener(type, step as EventListener, options);
    return this.own(() => target.removeEventListener(type, step as EventListener, options));
  }

  /** Takes over a release step; gives back a function that releases it earlier. */
  own(release: () => void): () => void {
    if (this.ended) {
      release();
      return release;
    }
    this.releases.push(release);
    return () => {
      const at = this.releases.indexOf(release);
      if (at < 0) return;
      this.releases.splice(at, 1);
      release();
    };
  }

  end() {
    this.ended = true;
    while (this.releases.length) this.releases.pop()!();
  }
}
