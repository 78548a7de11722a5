// Functions called `…Error` return the message for a field, or an empty string if it is valid. The
// login forms distinguish missing from invalid input; all others have one message for both.

export function loginPhoneError(phone: string): string {
  if (!phone) return '请输入手机号';
  return phone.length === 11 ? '' : '手机号格式不正确';
}

export function loginCodeError(code: string): string {
  if (!code) return '请输入验证码';
  return code.length === 6 ? '' : '验证码格式不正确';
}

export function loginPasswordError(password: string): string {
  if (!password) return '请输入密码';
  return password.length >= 6 ? '' : '密码长度至少为6位';
}

export const phoneError = (phone: string) => (phone.length === 11 ? '' : '请输入正确的手机号');
export const codeError = (code: string) => (code.length === 6 ? '' : '请输入6位验证码');

export const newPasswordError = (password: string) => (password.length >= 6 ? '' : '密码至少6位');
export const confirmationError = (password: string, confirmation: string) =>
  password === confirmation ? '' : '两次输入不一致';

const STRENGTH_RULES: [RegExp, string][] = [
  [/./s, '请设置密码'],
  [/.{8}/s, '密码至少需要8位'],
  [/[A-Z]/, '密码需包含至少一个大写字母'],
  [/[a-z]/, '密码需包含至少一个小写字母'],
  [/[0-9]/, '密码需包含至少一个数字'],
  [/[!@#$%^&*(),.?:{}|<>_\-+=[\]\\/;~"`]/, '密码需包含至少一个特殊字符'],
];

/** Returns the message of the first rule that the password breaks, or an empty string. */
export const checkPasswordStrength = (password: string): string =>
  STRENGTH_RULES.find(([rule]) => !rule.test(password))?.[1] ?? '';

/**
 * Extracts the digits of a code or phone number, also full-width ones (１３８), without the country
 * code +86.
 */
export const extractDigits = (text: string) =>
  text
    .normalize('NFKC')
    .replace(/\D/g, '')
    .replace(/^(00)?86(?=1\d{10}$)/, '');

/** Extracts the digits of a code, or the six-digit number in a pasted message. */
export const extractSmsCode = (text: string) =>
  /(?<!\d)\d{6}(?!\d)/.exec(text.normalize('NFKC'))?.[0] ?? extractDigits(text);

export const maskPhone = (phone: string) => phone.replace(/^(.{3}).{4}/, '$1****');
