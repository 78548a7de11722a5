import { runInAction } from 'mobx';
import { log } from '../log';
import { observe } from '../observe';
import { preferences } from './preferences';
import { TokenStorage } from './token_storage';
import { UserProfile } from './user_profile';

/**
 * Who is signed in on this device. All of it stands in the preferences, so a sign-in or sign-out in one browser tab
 * holds in all of them.
 */
class SessionStore {
  constructor() {
    observe(this);
  }

  get userId() {
    return preferences.getString('user_id');
  }

  get phone() {
    return preferences.getString('phone');
  }

  /** The number typed at the login. A phone may drop the page while its user looks for the code. */
  get typedPhone() {
    return preferences.getString('typed_phone') ?? '';
  }

  setTypedPhone(text: string) {
    void preferences.trySet('typed_phone', text);
  }

  get avatar() {
    return preferences.getString('avatar');
  }

  get profile(): UserProfile | undefined {
    try {
      return UserProfile.fromJson(JSON.parse(preferences.getString('user_profile') ?? ''));
    } catch {
      return undefined;
    }
  }

  get isSignedIn(): boolean {
    return !!this.userId;
  }

  /** Signs a user in. False when the device keeps it for this visit only. */
  async setUser(profile: UserProfile): Promise<boolean> {
    const kept = await runInAction(() => {
      void preferences.remove('typed_phone').catch((error) => log.warn('登录时输入的手机号仍留在设备上', error));
      return Promise.all([preferences.trySet('user_id', profile.userId), this.updateProfile(profile)]);
    });
    return kept.every(Boolean);
  }

  /**
   * Notes what has changed of the signed-in user; a phone or avatar that is not told stays as it was. It signs nobody
   * in: another tab may have signed out a moment ago.
   */
  async updateProfile(profile: UserProfile): Promise<boolean> {
    const { phone, avatar } = profile;
    const kept = await runInAction(() =>
      Promise.all([
        !phone || preferences.trySet('phone', phone),
        !avatar || preferences.trySet('avatar', avatar),
        preferences.trySet('user_profile', JSON.stringify(UserProfile.toJson(profile))),
      ]),
    );
    return kept.every(Boolean);
  }

  /** Takes over what another tab has just stored. */
  async reload() {
    await Promise.all([preferences.reload('user_id'), TokenStorage.reload()]);
  }

  async logout() {
    const keys = ['user_id', 'phone', 'avatar', 'user_profile'];
    await runInAction(() => Promise.all([...keys.map((key) => preferences.remove(key)), TokenStorage.clear()]));
  }
}

export const session = new SessionStore();
