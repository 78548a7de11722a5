import { observe } from '../app/observe';
import type { Lifetime } from '../app/ui/lifetime';

/**
 * The seconds until a new SMS code may be asked for. They follow the clock: the browser slows the timers of a hidden
 * tab.
 */
export class ResendCountdown {
  secondsLeft = 0;
  private stop?: () => void;

  constructor(private readonly life: Lifetime) {
    observe(this);
  }

  get isRunning() {
    return this.secondsLeft > 0;
  }

  start(seconds = 60) {
    this.stop?.();
    this.secondsLeft = seconds;
    const end = Date.now() + seconds * 1000;
    this.stop = this.life.every(250, () => this.update(end));
  }

  private update(end: number) {
    this.secondsLeft = Math.max(0, Math.ceil((end - Date.now()) / 1000));
    if (!this.isRunning) this.stop?.();
  }
}
