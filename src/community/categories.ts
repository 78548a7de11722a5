import { makeAutoObservable, runInAction } from 'mobx';
import { stepErrorText } from '../app/net/error_text';
import type { CommunityCategory } from './content/category';
import { ContentService } from './content/content_service';

/** What posts are filed under, loaded once for all pages, and again after a failure. */
class Categories {
  all: CommunityCategory[] = [];
  status: 'loading' | 'ready' | 'failed' = 'loading';
  failure = '';
  private loading?: Promise<void>;

  constructor() {
    makeAutoObservable<this, 'loading'>(this, { loading: false }, { autoBind: true });
  }

  get active(): CommunityCategory[] {
    return this.all.filter(({ isActive }) => isActive);
  }

  load(): Promise<void> {
    this.loading ??= this.fetch();
    return this.loading;
  }

  private async fetch() {
    this.status = 'loading';
    try {
      const all = await ContentService.getCategories();
      runInAction(() => Object.assign(this, { all, status: 'ready' }));
    } catch (error) {
      this.loading = undefined;
      runInAction(() => Object.assign(this, { failure: stepErrorText(error), status: 'failed' }));
    }
  }
}

export const categories = new Categories();
