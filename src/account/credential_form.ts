import { ApiException } from '../app/net/api_response';
import { errorText, showErrorToast } from '../app/net/error_text';
import { PendingRequests } from '../app/net/pending_requests';
import { observe } from '../app/observe';
import type { Lifetime } from '../app/ui/lifetime';
import { ToastService } from '../app/ui/toast';
import { extractDigits, extractSmsCode } from './form_validation';

export type CredentialFieldName = 'phone' | 'code' | 'originCode' | 'oldPassword' | 'password' | 'confirmation';

/** What an entry takes of a text that is typed or pasted; passwords take it as it is. */
const NORMALIZERS: Partial<Record<CredentialFieldName, (text: string) => string>> = {
  phone: extractDigits,
  code: extractSmsCode,
  originCode: extractSmsCode,
};

/** The entries that the back end refuses with these codes. */
const FIELD_BY_ERROR_CODE: Record<number, CredentialFieldName> = {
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
  values: Record<CredentialFieldName, string> = {
    phone: '',
    code: '',
    originCode: '',
    oldPassword: '',
    password: '',
    confirmation: '',
  };
  errors: Partial<Record<CredentialFieldName, string>> = {};
  private readonly requests = new PendingRequests();

  constructor(private readonly life: Lifetime) {
    observe(this);
  }

  setValue(field: CredentialFieldName, text: string) {
    this.values = { ...this.values, [field]: NORMALIZERS[field]?.(text) ?? text };
    this.errors = { ...this.errors, [field]: undefined };
  }

  /** What a field of the form is shown with. */
  fieldProps(field: CredentialFieldName) {
    return {
      value: this.values[field],
      error: this.errors[field] ?? '',
      onChange: (text: string) => this.setValue(field, text),
    };
  }

  /** Points to the first entry with a problem. True when there is none. */
  validate(errors: Partial<Record<CredentialFieldName, string>>): boolean {
    const first = Object.entries(errors).find(([, error]) => error);
    this.errors = first ? { [first[0]]: first[1] } : {};
    if (first) ToastService.error(first[1], 'short');
    return !first;
  }

  /** Takes one step at a time. True when it succeeded; a refusal is shown at the entry it is about. */
  submit(step: () => Promise<unknown>): Promise<boolean> {
    return this.requests.run('submit', step, this.showError);
  }

  get submitting() {
    return this.requests.isPending('submit');
  }

  /** `code` names the entry whose SMS code was sent; none when a refused code is no fault of an entry. */
  showError(error: unknown, code: CredentialFieldName | null = 'code') {
    if (this.life.ended) return;
    const invalidField = error instanceof ApiException ? FIELD_BY_ERROR_CODE[error.code] : undefined;
    const field = invalidField === 'code' ? code : invalidField;
    if (field)
      this.errors = { [field]: invalidField === 'password' ? (error as ApiException).message : errorText(error) };
    else showErrorToast(error);
  }
}
