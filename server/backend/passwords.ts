import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { Refusal } from './reply';

const derive = promisify<string, Buffer, number, Buffer>(scrypt);

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(password, salt, 32);
  return `${salt.toString('base64')}:${key.toString('base64')}`;
}

export async function isPassword(password: string, stored: string): Promise<boolean> {
  const [salt, key] = stored.split(':').map((part) => Buffer.from(part, 'base64'));
  return timingSafeEqual(await derive(password, salt, 32), key);
}

export function demandStrongPassword(password: string) {
  const signs = [/[A-Z]/, /[a-z]/, /[0-9]/, /[!@#$%^&*(),.?:{}|<>_\-+=[\]\\/;~"`]/];
  if (password.length >= 8 && password.length <= 200 && signs.every((sign) => sign.test(password))) return;
  throw new Refusal(23, '密码强度不足');
}

const QUARTER = 15 * 60_000;

/** Stops the guessing of one account's password after ten wrong ones in a quarter of an hour. */
export class PasswordTries {
  private readonly wrong = new Map<string, number[]>();

  constructor(private readonly now = Date.now) {}

  demandFew(phone: string) {
    const recent = (this.wrong.get(phone) ?? []).filter((time) => time > this.now() - QUARTER);
    if (recent.length) this.wrong.set(phone, recent);
    else this.wrong.delete(phone);
    if (recent.length >= 10) throw new Refusal(429, '请求过于频繁，请稍后再试');
  }

  addWrong(phone: string) {
    this.wrong.set(phone, [...(this.wrong.get(phone) ?? []), this.now()]);
  }

  forget(phone: string) {
    this.wrong.delete(phone);
  }
}
