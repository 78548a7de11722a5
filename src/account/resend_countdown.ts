import { observe } from '../app/observe';
import type { Lifetime } from '../app/ui/lifetime';

/**
 * The seconds until another SMS code may be requested. Uses the clock, since browsers throttle the timers of hidden
 * tabs, and `performance.now()`, since the clock may be set back.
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
    const [startTime, startTick] = [Date.now(), performance.now()];
    const elapsed = () => Math.max(Date.now() - startTime, performance.now() - startTick) / 1000;
    this.stop = this.life.every(250, () => this.update(seconds - elapsed()));
  }

  private update(seconds: number) {
    this.secondsLeft = Math.max(0, Math.ceil(seconds));
    if (!this.isRunning) this.stop?.();
  }
}
