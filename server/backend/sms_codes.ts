import { randomInt } from 'node:crypto';
import { Guesses } from './guesses';
import { Recent } from './recent';
import { Refusal } from './reply';

const MINUTE = 60_000;
const VALID_FOR = 5 * MINUTE;
const QUICK_SENDINGS = 5;
const MOST_OF_A_CLIENT = 100;
const MOST_TRIES = 5;

interface SentCode {
  code: string;
  sentAt: number;
  used: boolean;
}

/**
 * Codes sent to phones. They live in memory only: after a restart the user asks for a new one. Whoever asks for codes
 * to a strange number makes it wait longer for the next, but never longer than a code is valid: its owner always has
 * one that counts.
 */
export class SmsCodes {
  private readonly codes = new Map<string, SentCode>();
  private readonly sendings;
  private readonly guesses;

  constructor(
    private readonly print: (line: string) => void,
    private readonly now = Date.now,
  ) {
    this.sendings = new Recent(60 * MINUTE, now);
    this.guesses = new Guesses(MOST_TRIES, VALID_FOR, now);
  }

  send(phone: string, client: string, purpose = 'login') {
    const key = `${purpose} ${phone}`;
    const gap = Math.min(VALID_FOR, MINUTE * Math.max(1, this.sendings.count(key) - QUICK_SENDINGS + 1));
    if (this.sendings.sinceLast(key) < gap || this.sendings.count(client) >= MOST_OF_A_CLIENT) {
      throw new Refusal(10, '发送频率过高，请稍后再试');
    }
    this.forgetOld();
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    this.codes.set(key, { code, sentAt: this.now(), used: false });
    for (const counted of [key, client]) this.sendings.add(counted);
    this.print(`SMS to ${phone}: ${code}`);
  }

  /** Whether a code was sent a moment ago and still waits to be used. */
  isOnItsWay(phone: string, purpose = 'login'): boolean {
    const sent = this.codes.get(`${purpose} ${phone}`);
    return !!sent && !sent.used && this.now() - sent.sentAt < MINUTE;
  }

  /** Refuses all but the code that was sent last, and that one when it was used before. */
  async use(phone: string, code: string, client: string, purpose = 'login') {
    const sent = await this.demandRight(phone, code, client, purpose);
    if (sent.used) throw new Refusal(12, '验证码无效，请重新获取');
    sent.used = true;
  }

  /** The same for steps that send a code once more. */
  async demandRight(phone: string, code: string, client: string, purpose = 'login'): Promise<SentCode> {
    const key = `${purpose} ${phone}`;
    const sent = this.codes.get(key);
    const guessed = `${key} ${sent?.sentAt}`;
    if (!sent || !this.guesses.allows(client, guessed)) throw new Refusal(12, '验证码无效，请重新获取');
    if (sent.sentAt + VALID_FOR < this.now()) throw new Refusal(11, '验证码已过期，请重新获取');
    await this.guesses.begin(client, guessed);
    if (sent.code !== code) throw new Refusal(29, '验证码错误，请检查后重试');
    this.guesses.right(client, guessed);
    return sent;
  }

  private forgetOld() {
    const hourAgo = this.now() - 60 * MINUTE;
    for (const [key, { sentAt }] of this.codes) if (sentAt < hourAgo) this.codes.delete(key);
  }
}
