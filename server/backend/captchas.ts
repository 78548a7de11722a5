import { randomUUID } from 'node:crypto';
import { Captcha } from 'captcha.gif';
import { Recent } from './recent';
import { Refusal } from './reply';

const VALID_FOR = 5 * 60_000;
const MOST_AT_ONCE = 60;

/** Pictures of four letters that keep programs from asking for SMS codes. Each is good for one answer. */
export class Captchas {
  private readonly drawn = new Map<string, { text: string; validUntil: number }>();
  private readonly drawings;

  constructor(
    private readonly print: (line: string) => void,
    private readonly now = Date.now,
  ) {
    this.drawings = new Recent(VALID_FOR, now);
  }

  draw(client: string) {
    if (this.drawings.count(client) >= MOST_AT_ONCE) throw new Refusal(429, '请求过于频繁，请稍后再试');
    this.drawings.add(client);
    for (const [id, { validUntil }] of this.drawn) if (validUntil < this.now()) this.drawn.delete(id);
    const { token: text, buffer } = new Captcha({ filter: false, blur: false, numberOfDots: 0 }).generate(4, 0);
    const id = randomUUID();
    this.drawn.set(id, { text, validUntil: this.now() + VALID_FOR });
    this.print(`Captcha: ${text}`);
    return { captcha_id: id, image_b64: buffer.toString('base64') };
  }

  demandRight(id: string, answer: string) {
    const captcha = this.drawn.get(id);
    this.drawn.delete(id);
    if (!captcha || captcha.validUntil < this.now()) throw new Refusal(11, '图形验证码已过期，请重新获取');
    if (answer.trim().toLowerCase() !== captcha.text) throw new Refusal(29, '图形验证码错误，请检查后重试');
  }
}
