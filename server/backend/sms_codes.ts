import { createHash, randomInt } from 'node:crypto';
import type { Database } from '../database';
import { Guesses } from './guesses';
import { Recent } from './recent';
import { Refusal } from './reply';

const MINUTE = 60_000;
const VALID_FOR = 5 * MINUTE;
const QUICK_SENDINGS = 5;
const MOST_OF_A_CLIENT = 100;
const MOST_TRIES = 5;
const MOST_TRIES_OF_ALL = 100;

/**
 * Codes sent to phones. The database holds them as hashes, for as long as they count, so that every copy of the server
 * knows them. Whoever asks for codes to a strange number makes it wait longer for the next, but never longer than a
 * code is valid: its owner always has one that counts. Whoever has thousands of addresses would guess a code in time,
 * so after many wrong tries it only serves the clients that asked for one.
 */
export class SmsCodes {
  private readonly sendings;
  private readonly guesses;

  constructor(
    private readonly database: Database,
    private readonly print: (line: string) => void,
    private readonly now = Date.now,
  ) {
    this.sendings = new Recent(60 * MINUTE, now);
    this.guesses = new Guesses(MOST_TRIES, VALID_FOR, now);
  }

  async send(phone: string, client: string, purpose = 'login') {
    const key = keyOf(phone, purpose);
    const gap = Math.min(VALID_FOR, MINUTE * Math.max(1, this.sendings.count(key) - QUICK_SENDINGS + 1));
    const now = this.now();
    if (this.sendings.sinceLast(key) < gap || this.sendings.count(client) >= MOST_OF_A_CLIENT) throw tooOften();
    for (const counted of [key, client, `${key} ${client}`]) this.sendings.add(counted);
    await this.database
      .deleteFrom('sms_codes')
      .where('sent_at', '<=', now - VALID_FOR)
      .execute();
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    const row = { hash: hashOf(key, code), sent_at: now, used: 0 };
    const sent = await this.database
      .insertInto('sms_codes')
      .values({ key, ...row })
      // Another copy of the server may have sent one a moment ago.
      .onConflict((known) =>
        known
          .column('key')
          .doUpdateSet(row)
          .where('sms_codes.sent_at', '<=', now - MINUTE),
      )
      .returning('key')
      .executeTakeFirst();
    if (!sent) throw tooOften();
    this.print(`SMS to ${phone}: ${code}`);
  }

  /** Whether a code was sent a moment ago and still waits to be used. */
  async isOnItsWay(phone: string, purpose = 'login'): Promise<boolean> {
    const sent = await this.lastSent(keyOf(phone, purpose));
    return !!sent && !sent.used && this.now() - sent.sent_at < MINUTE;
  }

  /** Refuses all but the code that was sent last, and that one when it was used before. */
  async use(phone: string, code: string, client: string, purpose = 'login') {
    const { key, sent_at } = await this.demandRight(phone, code, client, purpose);
    const unused = this.database.updateTable('sms_codes').set({ used: 1 }).where('key', '=', key).where('used', '=', 0);
    const { numUpdatedRows } = await unused.where('sent_at', '=', sent_at).executeTakeFirst();
    if (!numUpdatedRows) throw new Refusal(12, '验证码无效，请重新获取');
  }

  /** The same for steps that send a code once more. */
  async demandRight(phone: string, code: string, client: string, purpose = 'login') {
    const key = keyOf(phone, purpose);
    const sent = await this.lastSent(key);
    const guessed = `${key} ${sent?.sent_at}`;
    const isOpen = this.guesses.wrongAbout(guessed) < MOST_TRIES_OF_ALL || this.sendings.count(`${key} ${client}`) > 0;
    if (!sent || !isOpen || !this.guesses.allows(client, guessed)) throw new Refusal(12, '验证码无效，请重新获取');
    if (sent.sent_at + VALID_FOR < this.now()) throw new Refusal(11, '验证码已过期，请重新获取');
    await this.guesses.begin(client, guessed);
    if (sent.hash !== hashOf(key, code)) throw new Refusal(29, '验证码错误，请检查后重试');
    this.guesses.right(client, guessed);
    return sent;
  }

  private lastSent(key: string) {
    return this.database.selectFrom('sms_codes').where('key', '=', key).selectAll().executeTakeFirst();
  }
}

const tooOften = () => new Refusal(10, '发送频率过高，请稍后再试');
const hashOf = (...texts: string[]) => createHash('sha256').update(texts.join(' ')).digest('base64');
const keyOf = (phone: string, purpose: string) => hashOf(purpose, phone);
