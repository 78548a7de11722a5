import { randomInt } from 'node:crypto';
import { Refusal } from './reply';

const MINUTE = 60_000;
const VALID_FOR = 5 * MINUTE;
const BETWEEN_TWO = MINUTE;
const MOST_IN_AN_HOUR = 10;
const MOST_TRIES = 5;

interface SentCode {
  code: string;
  validUntil: number;
  tries: number;
}

/**
 * Codes sent to phones. They live in memory only: after a restart the user asks for a new one. A right code stays
 * valid for its time, since binding a phone sends the code that signed the user in once more.
 */
export class SmsCodes {
  private readonly codes = new Map<string, SentCode>();
  private readonly sendings = new Map<string, number[]>();

  constructor(
    private readonly print: (line: string) => void,
    private readonly now = Date.now,
  ) {}

  send(phone: string, purpose = 'login') {
    this.forgetOld();
    const key = `${purpose} ${phone}`;
    const sent = this.sendings.get(key) ?? [];
    if (sent.length >= MOST_IN_AN_HOUR || this.now() - (sent.at(-1) ?? 0) < BETWEEN_TWO) {
      throw new Refusal(10, '发送频率过高，请稍后再试');
    }
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    this.codes.set(key, { code, validUntil: this.now() + VALID_FOR, tries: 0 });
    this.sendings.set(key, [...sent, this.now()]);
    this.print(`SMS to ${phone}: ${code}`);
  }

  check(phone: string, code: string, purpose = 'login') {
    const sent = this.codes.get(`${purpose} ${phone}`);
    if (!sent || sent.tries >= MOST_TRIES) throw new Refusal(12, '验证码无效，请重新获取');
    if (sent.validUntil < this.now()) throw new Refusal(11, '验证码已过期，请重新获取');
    if (sent.code === code) return;
    sent.tries++;
    throw new Refusal(29, '验证码错误，请检查后重试');
  }

  private forgetOld() {
    const hourAgo = this.now() - 60 * MINUTE;
    for (const [key, times] of this.sendings) {
      const recent = times.filter((time) => time > hourAgo);
      if (recent.length) this.sendings.set(key, recent);
      else {
        this.sendings.delete(key);
        this.codes.delete(key);
      }
    }
  }
}
