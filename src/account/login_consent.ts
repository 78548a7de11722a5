import { observe } from '../app/observe';
import type { Lifetime } from '../app/ui/lifetime';
import { ToastService } from '../app/ui/toast';

/** The tick under a login form, without which nothing is sent. */
export class LoginConsent {
  agreed = false;
  /** Draws the eye to the row while true. */
  alert = false;
  private stopAlert?: () => void;

  constructor(private readonly life: Lifetime) {
    observe(this);
  }

  setAgreed(agreed: boolean) {
    this.agreed = agreed;
  }

  /** True when the user agreed; else points to the row, with a toast when there is a text. */
  demand(alertMs: number, text?: string): boolean {
    if (this.agreed) return true;
    this.alert = true;
    this.stopAlert?.();
    this.stopAlert = this.life.after(alertMs, this.endAlert);
    if (text) ToastService.error(text, 'short');
    return false;
  }

  private endAlert() {
    this.alert = false;
  }
}
