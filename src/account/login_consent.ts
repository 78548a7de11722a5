import { observe } from '../app/observe';
import type { Lifetime } from '../app/ui/lifetime';
import { ToastService } from '../app/ui/toast';

/** The tick under a login form, without which nothing is sent. */
export class LoginConsent {
  agreed = false;
  /** Draws the eye to the row while true. */
  isHighlighted = false;
  private cancelHighlight?: () => void;

  constructor(private readonly life: Lifetime) {
    observe(this);
  }

  setAgreed(agreed: boolean) {
    this.agreed = agreed;
  }

  /** True when the user agreed; else points to the row, with a toast when there is a text. */
  require(highlightMs: number, text?: string): boolean {
    if (this.agreed) return true;
    this.isHighlighted = true;
    this.cancelHighlight?.();
    this.cancelHighlight = this.life.after(highlightMs, this.removeHighlight);
    if (text) ToastService.error(text, 'short');
    return false;
  }

  private removeHighlight() {
    this.isHighlighted = false;
  }
}
