import { observe } from '../app/observe';
import type { Lifetime } from '../app/ui/lifetime';

/**
 * The seconds until a new SMS code may be asked for. They follow the clock, since the browser slows the timers of a
 * hidden tab, and the time that the page has been open, since the clock may be set back meanwhile.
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
    const [clock, open] = [Date.now(), performance.now()];
    const passed = () => Math.max(Date.now() - clock, performance.now() - open) / 1000;
    this.stop = this.life.every(250, () => this.update(seconds - passed()));
  }

  private update(seconds: number) {
    this.secondsLeft = Math.max(0, Math.ceil(seconds));
    if (!this.isRunning) this.stop?.();
  }
}
