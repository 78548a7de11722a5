import { runInAction } from 'mobx';
import { config } from '../../app/config';
import { isObject } from '../../app/json';
import { Lifetime } from '../../app/lifetime';
import { log } from '../../app/log';
import { withRetry } from '../../app/net/retry';
import { observe } from '../../app/observe';

export interface Slide {
  imageUrl: string;
  /** The web page that it links to. */
  linkUrl: string;
}

const SLOTS = [1, 2, 3];
const slideFileUrl = (slot: number, name: string) =>
  `${config.assetBase}/content/carousel%2F${slot}%2F${name}`;

/**
 * Images and links are published separately from the application. Slides without a link are hidden.
 */
export class CarouselState {
  slides?: Slide[];
  readonly life = new Lifetime();
  private isIncomplete = false;

  constructor() {
    observe(this);
  }

  /** Loads missing links when the browser is online again. */
  async start() {
    this.life.listen(window, 'online', () => {
      if (this.isIncomplete) void this.load();
    });
    await this.load();
  }

  private async load() {
    const linkUrls = await Promise.all(SLOTS.map(fetchLinkUrl));
    const slides = SLOTS.map((slot, i) => ({
      imageUrl: slideFileUrl(slot, 'image.png'),
      linkUrl: linkUrls[i] ?? config.productSite,
    }));
    runInAction(() => {
      this.slides = slides.filter(({ linkUrl }) => linkUrl);
      this.isIncomplete = linkUrls.includes(undefined);
    });
  }
}

/**
 * Returns the published link of a slot, the product site if there is none, or undefined if the
 * request fails.
 */
async function fetchLinkUrl(slot: number): Promise<string | undefined> {
  try {
    const response = await withRetry(() => fetch(slideFileUrl(slot, 'url.json')));
    const json: unknown = response.status === 200 ? await response.json() : undefined;
    return String((isObject(json) && json.url) || config.productSite);
  } catch (error) {
    log.warn('加载轮播图 url.json 失败:', error);
    return undefined;
  }
}
