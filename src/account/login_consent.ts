import type { Lifetime } from '../app/lifetime';
import { observe } from '../app/observe';
import { ToastService } from '../app/ui/toast';

/** The checkbox under a login form, without which nothing is sent. */
export class LoginConsent {
  agreed = false;
  isHighlighted = false;
  highlightCount = 0;
  private cancelHighlight?: () => void;

  constructor(private readonly life: Lifetime) {
    observe(this);
  }

  setAgreed(agreed: boolean) {
    this.agreed = agreed;
  }

  /** Returns whether the user agreed. If not, highlights the row and shows `text`, if given. */
  require(highlightMs: number, text?: string): boolean {
    if (this.agreed) return true;
    this.isHighlighted = true;
    this.highlightCount++;
    this.cancelHighlight?.();
    this.cancelHighlight = this.life.after(highlightMs, this.removeHighlight);
    if (text) ToastService.error(text, 'short');
    return false;
  }

  private removeHighlight() {
    this.isHighlighted = false;
  }
}
