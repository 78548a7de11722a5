import { runInAction } from 'mobx';
import { config } from '../../app/config';
import { isObject } from '../../app/json';
import { log } from '../../app/log';
import { withRetry } from '../../app/net/retry';
import { observe } from '../../app/observe';
import { Lifetime } from '../../app/ui/lifetime';

export interface Slide {
  imageUrl: string;
  /** The web page that it links to. */
  linkUrl: string;
}

const SLOTS = [1, 2, 3];
const fileOf = (slot: number, name: string) => `${config.assetBase}/content/carousel%2F${slot}%2F${name}`;

/** Images and links are published separately from the application. Slides without a link are hidden. */
export class CarouselState {
  slides?: Slide[];
  readonly life = new Lifetime();
  private isIncomplete = false;

  constructor() {
    observe(this);
  }

  /** Loads missing links when the browser is online again. */
  async start() {
    this.life.listen(window, 'online', () => this.isIncomplete && void this.load());
    await this.load();
  }

  private async load() {
    const addresses = await Promise.all(SLOTS.map(fetchSlideUrl));
    const slides = SLOTS.map((slot, i) => ({
      imageUrl: fileOf(slot, 'image.png'),
      linkUrl: addresses[i] ?? config.productSite,
    }));
    runInAction(() => {
      this.slides = slides.filter(({ linkUrl }) => linkUrl);
      this.isIncomplete = addresses.includes(undefined);
    });
  }
}

/** Returns the published link of a slot, the product site if there is none, or undefined if the request fails. */
async function fetchSlideUrl(slot: number): Promise<string | undefined> {
  try {
    const reply = await withRetry(() => fetch(fileOf(slot, 'url.json')));
    const target: unknown = reply.status === 200 ? await reply.json() : undefined;
    return String((isObject(target) && target.url) || config.productSite);
  } catch (error) {
    log.warn('加载轮播图 url.json 失败:', error);
    return undefined;
  }
}
