import type { Lifetime } from '../app/lifetime';
import { observe } from '../app/observe';

const RESEND_DELAY_S = 60;

/**
 * The seconds until another SMS code may be requested. Uses the clock, since browsers throttle the
 * timers of hidden tabs, and `performance.now()`, since the clock may be set back.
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

  start() {
    this.stop?.();
    this.secondsLeft = RESEND_DELAY_S;
    const startTime = Date.now();
    const startTick = performance.now();
    const elapsed = () => Math.max(Date.now() - startTime, performance.now() - startTick) / 1000;
    this.stop = this.life.every(250, () => this.update(RESEND_DELAY_S - elapsed()));
  }

  private update(seconds: number) {
    this.secondsLeft = Math.max(0, Math.ceil(seconds));
    if (!this.isRunning) this.stop?.();
  }
}
