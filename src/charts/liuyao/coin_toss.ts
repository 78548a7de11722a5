import { Lifetime } from '../../app/lifetime';
import { observe } from '../../app/observe';
import { haptic } from '../../app/platform/haptic';
import { prefersReducedMotion } from '../../app/ui/reduced_motion';
import type { CoinThrow } from './engine/cast';

/** An animated toss of three coins. */
export class CoinToss {
  /** Half turns of each coin so far. After an even number it shows its obverse. */
  halfTurns = [0, 0, 0];
  tossing = false;
  readonly life = new Lifetime();

  constructor(private readonly onThrown: (value: CoinThrow) => void) {
    observe(this);
  }

  get faces() {
    return this.halfTurns.map((turns) => turns % 2 === 0);
  }

  /** Tosses the coins, and reports the throw a moment after they land, so that the user sees it. */
  toss() {
    if (this.tossing) return;
    haptic('medium');
    const randomBytes = crypto.getRandomValues(new Uint8Array(3));
    this.halfTurns = this.halfTurns.map(
      (turns, coin) => turns + 6 + 2 * coin + (randomBytes[coin] % 2),
    );
    if (prefersReducedMotion()) {
      this.finish();
      return;
    }
    this.tossing = true;
    this.life.after(800, this.finish);
  }

  private finish() {
    this.tossing = false;
    this.onThrown((6 + this.faces.filter(Boolean).length) as CoinThrow);
  }
}
