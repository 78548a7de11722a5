import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { Refusal } from './reply';

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);
const ROUNDS = 5;

/** The text kept in place of a password: its salt, the derived key and how often that was derived. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(password, salt, 32, { p: ROUNDS });
  return `${salt.toString('base64')}:${key.toString('base64')}:${ROUNDS}`;
}

export async function isPassword(password: string, stored: string): Promise<boolean> {
  const [salt, key, rounds = '1'] = stored.split(':');
  const derived = await derive(password, Buffer.from(salt, 'base64'), 32, { p: Number(rounds) });
  return timingSafeEqual(derived, Buffer.from(key, 'base64'));
}

export function demandStrongPassword(password: string) {
  const signs = [/[A-Z]/, /[a-z]/, /[0-9]/, /[!@#$%^&*(),.?:{}|<>_\-+=[\]\\/;~"`]/];
  if (password.length >= 8 && password.length <= 200 && signs.every((sign) => sign.test(password))) return;
  throw new Refusal(23, '密码强度不足');
}
