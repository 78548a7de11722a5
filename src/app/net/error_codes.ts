/**
 * Codes by which the back end reports an error in the body of a response, besides those of HTTP
 * (400 to 599). Clients have a text of their own for most of them (`error_text.ts`) and mark the
 * invalid field (`credential_form.ts`).
 *
 * A verification code is an SMS code or the text of a captcha.
 */
export const ERROR_CODES = {
  /** An SMS code was sent less than a minute ago. */
  codeJustSent: 10,
  codeExpired: 11,
  /** The code was used before. */
  codeUsed: 12,
  phoneTaken: 20,
  phoneUnknown: 21,
  wrongPassword: 22,
  weakPassword: 23,
  loginFailed: 24,
  loginExpired: 25,
  tooManyPasswords: 26,
  /** Too many requests from the network of the client. */
  networkBusy: 27,
  wrongCode: 29,
  notSignedIn: 4001,
  /** The access token has expired. A refresh replaces it. */
  accessTokenExpired: 4002,
  /** The session is over, and the user has to sign in again. */
  sessionExpired: 4003,
  wechatTaken: 4009,
} as const;
