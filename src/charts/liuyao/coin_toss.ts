import { observe } from '../../app/observe';
import { haptic } from '../../app/platform/haptic';
import { Lifetime } from '../../app/ui/lifetime';
import { prefersReducedMotion } from '../../app/ui/reduced_motion';
import type { CoinThrow } from './engine/cast';

/** Three coins that are thrown together. */
export class CoinToss {
  /** How many half turns each coin has made so far; after an even number it shows its obverse. */
  turns = [0, 0, 0];
  tossing = false;
  readonly life = new Lifetime();

  constructor(private readonly onThrown: (value: CoinThrow) => void) {
    observe(this);
  }

  get faces() {
    return this.turns.map((turns) => turns % 2 === 0);
  }

  /** The coins turn and land; a moment later, when they were seen, the throw counts. */
  toss() {
    if (this.tossing) return;
    const chances = crypto.getRandomValues(new Uint8Array(3));
    this.turns = this.turns.map((turns, coin) => turns + 6 + 2 * coin + (chances[coin] % 2));
    if (prefersReducedMotion()) {
      this.finish();
      return;
    }
    this.tossing = true;
    this.life.after(540, () => haptic('light'));
    this.life.after(800, this.finish);
  }

  private finish() {
    this.tossing = false;
    this.onThrown((6 + this.faces.filter(Boolean).length) as CoinThrow);
  }
}
