import { runInAction } from 'mobx';
import { log } from '../../app/log';
import { observe } from '../../app/observe';
import { loadOwnProfile } from '../../app/shell/session_flow';
import { session } from '../../app/stores/session_store';
import type { UserProfile } from '../../app/stores/user_profile';
import type { AuthorRef } from '../content/author';
import { ContentService } from '../content/content_service';
import { FollowService } from '../content/follow_service';
import { UserCache } from '../content/user_cache';
import { PostFeed } from '../feed/post_feed';

export interface FollowStats {
  following: number;
  followers: number;
}

/** A user with the posts; what the opener knows of them shows until the profile is there. */
export class UserState {
  stats?: FollowStats;
  readonly posts: PostFeed;
  private other?: UserProfile;

  constructor(private readonly author: AuthorRef) {
    this.posts = new PostFeed((from) => ContentService.getPosts({ ...from, userId: author.id }));
    observe(this);
  }

  get isOwn(): boolean {
    return this.author.id === session.userId;
  }

  get profile(): UserProfile | undefined {
    return this.isOwn ? session.profile : this.other;
  }

  get nickname(): string {
    return this.profile?.nickname || this.author.nickname || '用户';
  }

  get avatar(): string | undefined {
    return this.profile?.avatar ?? this.author.avatar;
  }

  start() {
    const { id } = this.author;
    if (this.isOwn) void loadOwnProfile();
    else void UserCache.shared.getProfile(id).then((profile) => runInAction(() => (this.other = profile)));
    FollowService.getStats(id).then(
      (stats) => runInAction(() => (this.stats = stats)),
      (error) => log.warn('获取关注统计失败', error),
    );
  }
}
