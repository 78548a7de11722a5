import { ApiException } from '../app/net/api_response';
import { errorText, showErrorToast } from '../app/net/error_text';
import { Once } from '../app/net/once';
import { observe } from '../app/observe';
import type { Lifetime } from '../app/ui/lifetime';
import { ToastService } from '../app/ui/toast';
import { digitsIn, smsCodeIn } from './form_checks';

export type CredentialEntry = 'phone' | 'code' | 'originCode' | 'oldPassword' | 'password' | 'confirmation';

/** What an entry takes of a text that is typed or pasted; passwords take it as it is. */
const READERS: Partial<Record<CredentialEntry, (text: string) => string>> = {
  phone: digitsIn,
  code: smsCodeIn,
  originCode: smsCodeIn,
};

/** The entries that the back end refuses with these codes. */
const ENTRIES_OF_REFUSALS: Record<number, CredentialEntry> = {
  11: 'code',
  12: 'code',
  28: 'code',
  29: 'code',
  20: 'phone',
  21: 'phone',
  22: 'oldPassword',
  23: 'password',
};

/** What is typed into a form about phone numbers and passwords, and what is wrong with it. */
export class CredentialForm {
  values: Record<CredentialEntry, string> = {
    phone: '',
    code: '',
    originCode: '',
    oldPassword: '',
    password: '',
    confirmation: '',
  };
  errors: Partial<Record<CredentialEntry, string>> = {};
  private readonly once = new Once();

  constructor(private readonly life: Lifetime) {
    observe(this);
  }

  set(entry: CredentialEntry, text: string) {
    this.values = { ...this.values, [entry]: READERS[entry]?.(text) ?? text };
    this.errors = { ...this.errors, [entry]: undefined };
  }

  /** What a field of the form is shown with. */
  field(entry: CredentialEntry) {
    return {
      value: this.values[entry],
      error: this.errors[entry] ?? '',
      onChange: (text: string) => this.set(entry, text),
    };
  }

  /** Points to the first entry with a problem. True when there is none. */
  check(problems: Partial<Record<CredentialEntry, string>>): boolean {
    const first = Object.entries(problems).find(([, problem]) => problem);
    this.errors = first ? { [first[0]]: first[1] } : {};
    if (first) ToastService.error(first[1], 'short');
    return !first;
  }

  /** Takes one step at a time. True when it succeeded; a refusal is shown at the entry it is about. */
  submit(step: () => Promise<unknown>): Promise<boolean> {
    return this.once.run('submit', step, this.refuse);
  }

  get submitting() {
    return this.once.isRunning('submit');
  }

  /** `code` names the entry whose SMS code was sent; none when a refused code is no fault of an entry. */
  refuse(error: unknown, code: CredentialEntry | null = 'code') {
    if (this.life.ended) return;
    const refused = error instanceof ApiException ? ENTRIES_OF_REFUSALS[error.code] : undefined;
    const entry = refused === 'code' ? code : refused;
    if (entry) this.errors = { [entry]: refused === 'password' ? (error as ApiException).message : errorText(error) };
    else showErrorToast(error);
  }
}
