import { observe } from '../app/observe';
import { preferences } from '../app/stores/preferences';
import { ContentService } from './content/content_service';
import { PostFeed } from './feed/post_feed';

const HISTORY = 'search_history';
const MOST = 20;

/** Looks for posts; each search has a list of its own, so that a late answer to an older one changes nothing. */
export class SearchState {
  text = '';
  keyword = '';
  results?: PostFeed;

  constructor(private readonly size: number) {
    observe(this);
  }

  get history(): string[] {
    return preferences.getTextList(HISTORY) ?? [];
  }

  /** How many were found. Of more than fit into the list nobody counts the rest. */
  get countText(): string {
    const count = this.results?.posts.length ?? 0;
    return count < this.size ? `共找到 ${count} 条相关结果` : `最新的 ${count} 条相关结果`;
  }

  setText(text: string) {
    this.text = text;
    if (!text) this.results = undefined;
  }

  search(text = this.text) {
    const keyword = text.trim();
    if (!keyword) return;
    this.text = text;
    this.keyword = keyword;
    this.results = new PostFeed(async () => ({
      ...(await ContentService.searchPosts(keyword, this.size)),
      hasMore: false,
    }));
    void preferences.hold(HISTORY, [keyword, ...without(this.history, keyword)].slice(0, MOST));
  }

  forget(keyword: string) {
    return preferences.hold(HISTORY, without(this.history, keyword));
  }

  clearHistory() {
    return preferences.remove(HISTORY);
  }
}

const without = (list: string[], keyword: string) => list.filter((one) => one !== keyword);
