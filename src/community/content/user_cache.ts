import { log } from '../../app/log';
import { UserService } from '../../app/net/user_service';
import type { UserProfile } from '../../app/stores/user_profile';

const CACHE_TTL_MS = 5 * 60_000;

/**
 * Caches the profiles of other users for five minutes. Concurrent calls for the same user share one
 * request.
 */
export class UserCache {
  static readonly shared = new UserCache();
  private readonly profiles = new Map<string, { profile: UserProfile; fetchedAt: number }>();
  private readonly inFlight = new Map<string, Promise<UserProfile | undefined>>();

  /** Returns undefined if the back end doesn't know the user or is unreachable. */
  async getProfile(userId: string): Promise<UserProfile | undefined> {
    if (!userId) return undefined;
    const cached = this.profiles.get(userId);
    if (cached && Date.now() - cached.fetchedAt < CACHE_TTL_MS) return cached.profile;
    const request = this.inFlight.get(userId) ?? this.fetchProfile(userId);
    this.inFlight.set(userId, request);
    return request;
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
