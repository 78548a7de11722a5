import { randomUUID } from 'node:crypto';
import { Captcha } from 'captcha.gif';
import { ERROR_CODES } from '../../src/app/net/error_codes';
import { now } from '../clock';
import type { Database } from '../database/database';
import { ApiError } from '../errors';

const CAPTCHA_TTL_MS = 5 * 60_000;

/**
 * Images of four letters that keep bots from requesting SMS codes. Each is valid for one answer.
 */
export class Captchas {
  constructor(
    private readonly database: Database,
    private readonly print: (line: string) => void,
  ) {}

  async create() {
    const { token: text, buffer } = new Captcha({
      filter: false,
      blur: false,
      numberOfDots: 0,
    }).generate(4, 0);
    const id = randomUUID();
    await this.database
      .insertInto('captchas')
      .values({ id, text, until: now() + CAPTCHA_TTL_MS })
      .execute();
    this.print(`Captcha: ${text}`);
    return { captcha_id: id, image_b64: buffer.toString('base64') };
  }

  async verify(id: string, answer: string) {
    const captcha = await this.database
      .deleteFrom('captchas')
      .where('id', '=', id)
      .returningAll()
      .executeTakeFirst();
    if (!captcha || captcha.until < now()) {
      throw new ApiError(ERROR_CODES.codeExpired, '图形验证码已过期，请重新获取');
    }
    if (answer.trim().toLowerCase() !== captcha.text) {
      throw new ApiError(ERROR_CODES.wrongCode, '图形验证码错误，请检查后重试');
    }
  }
}
