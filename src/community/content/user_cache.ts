import { log } from '../../app/log';
import { UserService } from '../../app/net/user_service';
import type { UserProfile } from '../../app/stores/user_profile';

const CACHE_TTL_MS = 5 * 60_000;

/** Profiles of other users, kept for five minutes. Views that ask for the same user at once share one request. */
export class UserCache {
  static readonly shared = new UserCache();
  private readonly profiles = new Map<string, { profile: UserProfile; fetchedAt: number }>();
  private readonly inFlight = new Map<string, Promise<UserProfile | undefined>>();

  /** The user's profile; none when the back end doesn't know the user or is away. */
  async getProfile(userId: string): Promise<UserProfile | undefined> {
    if (!userId) return undefined;
    const known = this.profiles.get(userId);
    if (known && Date.now() - known.fetchedAt < CACHE_TTL_MS) return known.profile;
    const running = this.inFlight.get(userId) ?? this.fetchProfile(userId);
    this.inFlight.set(userId, running);
    return running;
  }

  private async fetchProfile(userId: string): Promise<UserProfile | undefined> {
    try {
      const { data: profile } = await UserService.getUserProfile(userId);
      if (profile) this.profiles.set(userId, { profile, fetchedAt: Date.now() });
      return profile;
    } catch (error) {
      log.warn('❌ [UserCache] 获取用户信息异常', error);
      return undefined;
    } finally {
      this.inFlight.delete(userId);
    }
  }
}
