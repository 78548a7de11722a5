import type { Lifetime } from '../app/lifetime';
import { ApiException } from '../app/net/api_response';
import { ERROR_CODES } from '../app/net/error_codes';
import { errorText, showErrorByCode } from '../app/net/error_text';
import { PendingRequests } from '../app/net/pending_requests';
import { observe } from '../app/observe';
import { ToastService } from '../app/ui/toast';
import { extractDigits, extractSmsCode } from './form_validation';

export type CredentialFieldName =
  'phone' | 'code' | 'originCode' | 'oldPassword' | 'password' | 'confirmation';

/** Normalizes typed or pasted text by field. Passwords are taken as they are. */
const NORMALIZERS: Partial<Record<CredentialFieldName, (text: string) => string>> = {
  phone: extractDigits,
  code: extractSmsCode,
  originCode: extractSmsCode,
};

/** The fields that are invalid, by error code of the back end. */
const FIELD_BY_ERROR_CODE: Record<number, CredentialFieldName> = {
  [ERROR_CODES.codeExpired]: 'code',
  [ERROR_CODES.codeUsed]: 'code',
  [ERROR_CODES.wrongCode]: 'code',
  [ERROR_CODES.phoneTaken]: 'phone',
  [ERROR_CODES.phoneUnknown]: 'phone',
  [ERROR_CODES.wrongPassword]: 'oldPassword',
  [ERROR_CODES.weakPassword]: 'password',
};

/** The values and errors of a form for phone numbers and passwords. */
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

  fieldProps(field: CredentialFieldName) {
    return {
      value: this.values[field],
      error: this.errors[field] ?? '',
      onChange: (text: string) => this.setValue(field, text),
    };
  }

  /** Shows the first error. Returns whether the form is valid. */
  reportValidity(errors: Partial<Record<CredentialFieldName, string>>): boolean {
    const first = Object.entries(errors).find(([, error]) => error);
    this.errors = first ? { [first[0]]: first[1] } : {};
    if (first) ToastService.error(first[1], 'short');
    return !first;
  }

  /** Runs one request at a time and shows an error at its field. Returns whether it succeeded. */
  submit(send: () => Promise<unknown>): Promise<boolean> {
    return this.requests.run('submit', send, this.showError);
  }

  get submitting() {
    return this.requests.isPending('submit');
  }

  /** `codeField` is the field of the SMS code, or null if an invalid code refers to no field. */
  showError(error: unknown, codeField: CredentialFieldName | null = 'code') {
    if (this.life.ended) return;
    const invalidField =
      error instanceof ApiException ? FIELD_BY_ERROR_CODE[error.code] : undefined;
    const field = invalidField === 'code' ? codeField : invalidField;
    if (field) {
      this.errors = {
        [field]: invalidField === 'password' ? (error as ApiException).message : errorText(error),
      };
    } else {
      showErrorByCode(error);
    }
  }
}
