import { observe } from '../app/observe';
import { session } from '../app/stores/session_store';
import { extractDigits, loginPhoneError } from './form_validation';

/** The phone number, which both login forms share. */
export class LoginPhone {
  error = '';

  constructor() {
    observe(this);
  }

  get text() {
    return session.typedPhone;
  }

  setText(text: string) {
    session.setTypedPhone(extractDigits(text));
    this.error = '';
  }

  get fieldProps() {
    return { value: this.text, error: this.error, onChange: this.setText };
  }

  /** Shows the error at the field and returns it; an empty string if there is none. */
  updateError(): string {
    this.error = loginPhoneError(this.text);
    return this.error;
  }
}
