import { makeAutoObservable, runInAction } from 'mobx';
import { log } from '../../app/log';
import type { ShopProduct } from './shop';

/** Lists of products that a page shows together, as one load brought them. */
export class ProductsState {
  status: 'loading' | 'ready' | 'failed' = 'loading';
  lists: ShopProduct[][] = [];

  constructor(private readonly loads: (() => Promise<ShopProduct[]>)[]) {
    makeAutoObservable<this, 'loads'>(this, { loads: false }, { autoBind: true });
  }

  async start() {
    this.status = 'loading';
    try {
      const lists = await Promise.all(this.loads.map((load) => load()));
      runInAction(() => Object.assign(this, { lists, status: 'ready' }));
    } catch (error) {
      log.warn('获取商品失败:', error);
      runInAction(() => (this.status = 'failed'));
    }
  }
}
