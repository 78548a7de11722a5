import { ToastService } from '../ui/toast';
import { ApiException } from './api_response';
import { ERROR_CODES } from './error_codes';

const CODE_TEXTS: Record<number, string> = {
  [ERROR_CODES.codeJustSent]: '发送频率过高，请稍后再试',
  [ERROR_CODES.codeExpired]: '验证码已过期，请重新获取',
  [ERROR_CODES.codeUsed]: '验证码无效，请重新获取',
  [ERROR_CODES.wrongCode]: '验证码错误，请检查后重试',
  [ERROR_CODES.phoneTaken]: '该手机号已被使用',
  [ERROR_CODES.phoneUnknown]: '未找到该手机号',
  [ERROR_CODES.wrongPassword]: '密码错误',
  [ERROR_CODES.weakPassword]: '密码强度不足',
  [ERROR_CODES.loginFailed]: '登录失败，请重试',
  [ERROR_CODES.loginExpired]: '登录已过期，请重新登录',
  401: '未登录或登录已过期',
  403: '没有权限执行此操作',
  404: '资源不存在',
  429: '请求过于频繁，请稍后再试',
  500: '服务器错误，请稍后再试',
};

/** Shows a toast with `errorText`. For back-end errors whose messages aren't meant for users. */
export const showErrorByCode = (error: unknown) => ToastService.error(errorText(error));

/** Shows a toast with `errorMessageOf`. For errors whose messages are meant for users. */
export const showErrorMessage = (error: unknown) => ToastService.error(errorMessageOf(error));

/** Returns the message of a back-end error as it is, and a text in Chinese for any other error. */
export const errorMessageOf = (error: unknown) =>
  error instanceof ApiException ? error.message : networkErrorText(error);

/**
 * Returns a text in Chinese for any error. That of a back-end error depends on its code first, then
 * on its message.
 */
export const errorText = (error: unknown) =>
  error instanceof ApiException
    ? serverErrorText(error.code, error.message)
    : networkErrorText(error);

/** For `catch`, when there was no response at all. */
export function throwNetworkError(cause: unknown): never {
  throw new Error('Network unreachable', { cause });
}

function networkErrorText(error: unknown): string {
  const text = String(error);
  if (containsChinese(text)) return error instanceof Error ? error.message : text;
  if (/socket|network|internet/i.test(text)) return '网络异常，请检查网络后重试';
  if (/timeout|timed out/i.test(text)) return '请求超时，请稍后再试';
  return '发生异常，请稍后重试';
}

function serverErrorText(code: number, message: string): string {
  if (CODE_TEXTS[code]) return CODE_TEXTS[code];
  if (isVerificationCodeError(message)) return '验证码错误，请检查后重试';
  return containsChinese(message) ? message : '操作失败，请稍后重试';
}

/** Our own messages are in Chinese, those of browsers aren't. */
export const containsChinese = (text: string) => /[\u4e00-\u9fa5]/.test(text);

const isVerificationCodeError = (message: string) =>
  (message.includes('验证码') && /错|无效|过期/.test(message)) ||
  (/captcha|otp|code/i.test(message) &&
    /invalid|mismatch|wrong|incorrect|expired|timeout|not match/i.test(message));
