import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { showStepError, stepErrorText } from '../../app/net/error_text';
import { deletedPosts } from '../content/deleted_posts';
import type { PostPage, PostRecord } from '../content/post_record';

interface PageStart {
  /** How many posts were read before. */
  offset: number;
  cursor?: string;
}

/** Every list of posts: loaded page by page, newest answer first, no post twice. */
export class PostFeed {
  status: 'loading' | 'ready' | 'failed' = 'loading';
  failure = '';
  hasMore = false;
  loadingMore = false;
  /** The last page didn't come; `more` tries again. */
  broken = false;
  private loaded: PostRecord[] = [];
  private started = false;
  private next: PageStart = { offset: 0 };
  /** Counts the times that the list began anew; an answer of an earlier one comes too late. */
  private round = 0;

  constructor(private readonly load: (from: PageStart) => Promise<PostPage>) {
    makeAutoObservable<this, 'loaded' | 'load' | 'next' | 'round' | 'started'>(
      this,
      { load: false, next: false, round: false, started: false, loaded: observableRef },
      { autoBind: true },
    );
  }

  get posts(): readonly PostRecord[] {
    return this.loaded.filter(({ id }) => !deletedPosts.has(id));
  }

  /** Loads when the list is first looked at. */
  start() {
    if (this.started) return;
    this.started = true;
    void this.refresh();
  }

  /** Begins anew. What is shown stays until the new posts are there; if they don't come, that is told. */
  async refresh() {
    const round = ++this.round;
    this.started = true;
    this.loadingMore = false;
    if (this.posts.length === 0) this.status = 'loading';
    try {
      const page = await this.load({ offset: 0 });
      if (round === this.round) runInAction(() => this.take([], page, { offset: 0 }));
    } catch (error) {
      if (round !== this.round) return;
      if (this.posts.length > 0) return showStepError(error);
      runInAction(() => Object.assign(this, { failure: stepErrorText(error), status: 'failed' }));
    }
  }

  /** The next page, when the end comes into sight. */
  async more() {
    if (!this.hasMore || this.loadingMore || this.status !== 'ready') return;
    const { round, next } = this;
    this.loadingMore = true;
    this.broken = false;
    try {
      const page = await this.load(next);
      if (round === this.round) runInAction(() => this.take(this.loaded, page, next));
    } catch {
      if (round === this.round) runInAction(() => (this.broken = true));
    } finally {
      if (round === this.round) runInAction(() => (this.loadingMore = false));
    }
  }

  private take(before: PostRecord[], { posts, hasMore, cursor }: PostPage, from: PageStart) {
    const known = new Set(before.map(({ id }) => id));
    this.loaded = [...before, ...posts.filter(({ id }) => !known.has(id))];
    this.next = { offset: from.offset + posts.length, cursor };
    this.hasMore = hasMore && posts.length > 0;
    this.status = 'ready';
  }
}
