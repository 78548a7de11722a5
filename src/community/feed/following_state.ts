import { reaction } from 'mobx';
import { Loaded } from '../../app/net/loaded';
import { observe } from '../../app/observe';
import { session } from '../../app/stores/session_store';
import { Lifetime } from '../../app/ui/lifetime';
import type { AuthorRef } from '../content/author';
import { deletedPosts } from '../content/deleted_posts';
import { FollowService, followChanges } from '../content/follow_service';
import type { PostRecord } from '../content/post_record';

/** The feed 关注: the newest posts of everybody whom the user follows. */
export class FollowingState {
  readonly feed = new Loaded(loadFeed);
  /** Whose posts are shown; everybody's without one. */
  selected = '';
  readonly life = new Lifetime();

  constructor() {
    observe(this);
  }

  start() {
    this.life.own(reaction(() => followChanges.get(), this.feed.load));
    return this.feed.load();
  }

  get people(): readonly AuthorRef[] {
    return this.feed.value?.people ?? [];
  }

  get posts(): readonly PostRecord[] {
    const all = (this.feed.value?.posts ?? []).filter(({ id }) => !deletedPosts.has(id));
    const isFollowed = this.people.some(({ id }) => id === this.selected);
    return isFollowed ? all.filter(({ author }) => author.id === this.selected) : all;
  }

  select(id: string) {
    this.selected = id;
  }
}

async function loadFeed() {
  const people = await FollowService.getFollowing(session.userId ?? '');
  const lists = await Promise.all(people.map(({ id }) => FollowService.getUserPosts(id)));
  return { people, posts: lists.flat().sort(newestFirst) };
}

const newestFirst = (a: PostRecord, b: PostRecord) => (b.publishedAt?.julianDay ?? 0) - (a.publishedAt?.julianDay ?? 0);
