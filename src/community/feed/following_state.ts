import { makeAutoObservable, observableRef, reaction, runInAction } from 'mobx';
import { showStepError, stepErrorText } from '../../app/net/error_text';
import { session } from '../../app/stores/session_store';
import { Lifetime } from '../../app/ui/lifetime';
import type { AuthorRef } from '../content/author';
import { FollowService, followChanges } from '../content/follow_service';
import type { PostRecord } from '../content/post_record';

/** The feed 关注: the newest posts of everybody whom the user follows. */
export class FollowingState {
  people: AuthorRef[] = [];
  /** Whose posts are shown; everybody's without one. */
  selected = '';
  status: 'loading' | 'ready' | 'failed' = 'loading';
  failure = '';
  readonly life = new Lifetime();
  private all: PostRecord[] = [];

  constructor() {
    makeAutoObservable<this, 'all'>(
      this,
      { life: false, people: observableRef, all: observableRef },
      { autoBind: true },
    );
  }

  start() {
    this.life.own(reaction(() => followChanges.get(), this.load));
    return this.load();
  }

  get posts(): PostRecord[] {
    const isFollowed = this.people.some(({ id }) => id === this.selected);
    return isFollowed ? this.all.filter(({ author }) => author.id === this.selected) : this.all;
  }

  select(id: string) {
    this.selected = id;
  }

  /** Loads anew. What is shown stays until the new posts are there; if they don't come, that is told. */
  async load() {
    if (this.status === 'failed') this.status = 'loading';
    try {
      const people = await FollowService.getFollowing(session.userId ?? '');
      const lists = await Promise.all(people.map(({ id }) => FollowService.getUserPosts(id)));
      const all = lists.flat().sort(newestFirst);
      runInAction(() => Object.assign(this, { people, all, status: 'ready' }));
    } catch (error) {
      if (this.status === 'ready') return showStepError(error);
      runInAction(() => Object.assign(this, { failure: stepErrorText(error), status: 'failed' }));
    }
  }
}

const newestFirst = (a: PostRecord, b: PostRecord) => (b.publishedAt?.julianDay ?? 0) - (a.publishedAt?.julianDay ?? 0);
