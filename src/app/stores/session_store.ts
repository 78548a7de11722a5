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
    return preferences.getText('user_id');
  }

  get phone() {
    return preferences.getText('phone');
  }

  /** The number typed at the login. A phone may drop the page while its user looks for the code. */
  get typedPhone() {
    return preferences.getText('typed_phone') ?? '';
  }

  setTypedPhone(text: string) {
    void preferences.hold('typed_phone', text);
  }

  get avatar() {
    return preferences.getText('avatar');
  }

  get profile(): UserProfile | undefined {
    try {
      return UserProfile.fromJson(JSON.parse(preferences.getText('user_profile') ?? ''));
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
      return Promise.all([preferences.hold('user_id', profile.userId), this.noteProfile(profile)]);
    });
    return kept.every(Boolean);
  }

  /**
   * Notes what has changed of the signed-in user; a phone or avatar that is not told stays as it was. It signs nobody
   * in: another tab may have signed out a moment ago.
   */
  async noteProfile(profile: UserProfile): Promise<boolean> {
    const { phone, avatar } = profile;
    const kept = await runInAction(() =>
      Promise.all([
        !phone || preferences.hold('phone', phone),
        !avatar || preferences.hold('avatar', avatar),
        preferences.hold('user_profile', JSON.stringify(UserProfile.toJson(profile))),
      ]),
    );
    return kept.every(Boolean);
  }

  /** Takes over what another tab has just stored. */
  async reread() {
    await Promise.all([preferences.reread('user_id'), TokenStorage.reread()]);
  }

  async logout() {
    const keys = ['user_id', 'phone', 'avatar', 'user_profile'];
    await runInAction(() => Promise.all([...keys.map((key) => preferences.remove(key)), TokenStorage.clear()]));
  }
}

export const session = new SessionStore();
