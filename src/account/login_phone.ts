import { observe } from '../app/observe';
import { session } from '../app/stores/session_store';
import { extractDigits, validateLoginPhone } from './form_validation';

/** The phone number of both login forms, which is the same in both. */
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

  /** What its field is shown with. */
  get fieldProps() {
    return { value: this.text, error: this.error, onChange: this.setText };
  }

  /** Says at its field what is wrong with it; the empty text when nothing is. */
  validate(): string {
    this.error = validateLoginPhone(this.text);
    return this.error;
  }
}
