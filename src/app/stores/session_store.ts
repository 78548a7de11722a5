import { runInAction } from 'mobx';
import { log } from '../log';
import { observe } from '../observe';
import { preferences } from './preferences';
import { TokenStorage } from './token_storage';
import { UserProfile } from './user_profile';

/**
 * The user who is signed in on this device. Everything is stored in the preferences, so that
 * signing in or out in one tab applies to all of them.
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

  /** Number typed at the login. A phone may discard the page while its user looks for the code. */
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

  /** Signs a user in. Resolves to false if the device keeps it for this visit only. */
  async setUser(profile: UserProfile): Promise<boolean> {
    const persisted = await runInAction(() => {
      void preferences
        .remove('typed_phone')
        .catch((error) => log.warn('登录时输入的手机号仍留在设备上', error));
      return Promise.all([
        preferences.trySet('user_id', profile.userId),
        this.updateProfile(profile),
      ]);
    });
    return persisted.every(Boolean);
  }

  /**
   * Stores changes to the signed-in user's profile. A missing phone or avatar stays as it was.
   * Doesn't sign the user in, since another tab may have signed out a moment ago.
   */
  async updateProfile(profile: UserProfile): Promise<boolean> {
    const { phone, avatar } = profile;
    const persisted = await runInAction(() =>
      Promise.all([
        !phone || preferences.trySet('phone', phone),
        !avatar || preferences.trySet('avatar', avatar),
        preferences.trySet('user_profile', JSON.stringify(UserProfile.toJson(profile))),
      ]),
    );
    return persisted.every(Boolean);
  }

  /** Loads what another tab has just stored. */
  async reload() {
    await Promise.all([preferences.reload('user_id'), TokenStorage.reload()]);
  }

  async logout() {
    const keys = ['user_id', 'phone', 'avatar', 'user_profile'];
    await runInAction(() =>
      Promise.all([...keys.map((key) => preferences.remove(key)), TokenStorage.clear()]),
    );
  }
}

export const session = new SessionStore();
