/*
 * Converts profiles between JSON and `UserProfile`, with a single table of fields driving both
 * directions. The session store keeps the output of `toJson` and later passes it to `fromJson`, so
 * what one writes the other must be able to read. A stored avatar therefore goes through
 * `assetUrl` again each time it is read.
 */
import { assetUrl } from '../asset_url';
import { FormatError, findField, type JsonObject, requireObject } from '../json';

/** A user's profile, as reported by the back end. */
export interface UserProfile {
  /**
   * Empty if the JSON has no ID.
   */
  userId: string;
  nickname?: string;
  /** Complete URL, ready to be shown. */
  avatar?: string;
  bio?: string;
  gender?: number;
  interests?: string;
  bazi?: string;
  zodiac?: string;
  lunarBirthday?: string;
  solarBirthday?: string;
  phone?: string;
  phoneVerified?: boolean;
  wechatBound?: boolean;
  wechatBoundAt?: string;
  email?: string;
  status?: number;
  createdAt?: string;
  updatedAt?: string;
  lastLoginAt?: string;
  lastLoginIp?: string;
  passwordSet?: boolean;
  fansCount?: number;
  followCount?: number;
}

/**
 * Either throws on a value of the wrong type or returns `undefined`, which leaves the field out.
 */
type Reader = (value: unknown) => UserProfile[keyof UserProfile];

/** For every field its parser, the key it is written under, and other keys it may arrive under. */
const fields: [keyof UserProfile, Reader, string, ...string[]][] = [
  ['nickname', text, 'nickname', 'name'],
  ['avatar', (value) => assetUrl(text(value), 'user/'), 'avatar_url', 'avatar'],
  ['bio', text, 'bio'],
  ['gender', integer, 'gender'],
  ['interests', text, 'interests'],
  ['bazi', text, 'bazi'],
  ['zodiac', text, 'zodiac'],
  ['lunarBirthday', text, 'lunar_birthday', 'lunarBirthday'],
  ['solarBirthday', text, 'solar_birthday', 'solarBirthday'],
  ['phone', text, 'phone'],
  ['phoneVerified', bool, 'phone_verified'],
  ['wechatBound', bool, 'wechat_bound'],
  ['wechatBoundAt', text, 'wechat_bound_at'],
  ['email', text, 'email'],
  ['status', integer, 'status'],
  ['createdAt', text, 'created_at'],
  ['updatedAt', text, 'updated_at'],
  ['lastLoginAt', text, 'last_login_at'],
  ['lastLoginIp', text, 'last_login_ip'],
  ['passwordSet', parseFlexibleBool, 'password_set', 'has_password', 'hasPassword'],
  ['fansCount', integer, 'fans_count'],
  ['followCount', integer, 'follow_count'],
];

export const UserProfile = {
  fromJson(value: unknown): UserProfile {
    const json = requireObject(value);
    // `keys` starts with the key that `toJson` writes, followed by the alternatives.
    const found = fields.map(
      ([field, read, ...keys]) => [field, findField(json, keys, read)] as const,
    );
    // Leaves out fields without a value, so that they are absent rather than set to `undefined`.
    const present = Object.fromEntries(found.filter(([, value]) => value !== undefined));
    // Numeric IDs become text, so 7 turns into "7". `id` takes precedence over `user_id`.
    return { ...present, userId: String(json.id ?? json.user_id ?? '') };
  },

  toJson(profile: UserProfile): JsonObject {
    const json: JsonObject = { user_id: profile.userId, id: profile.userId };
    for (const [field, , key] of fields) {
      if (profile[field] !== undefined) json[key] = profile[field];
    }
    // The table has already written it as `avatar_url`; this adds the second key that `fromJson`
    // accepts.
    if (profile.avatar) json.avatar = profile.avatar;
    return json;
  },
};

function text(value: unknown): string {
  if (typeof value === 'string') return value;
  throw new FormatError('Unexpected profile format');
}

function bool(value: unknown): boolean {
  if (typeof value === 'boolean') return value;
  throw new FormatError('Unexpected profile format');
}

const INTEGER = /^[+-]?\d+$/;

/**
 * Takes numbers as well as their text, so 5 and "5" both give 5. Anything else, such as 1.5, "" or
 * null, gives `undefined` instead of an error, unlike in `text` and `bool`.
 */
function integer(value: unknown): number | undefined {
  return INTEGER.test(String(value)) ? Number(value) : undefined;
}

/**
 * Numbers and texts follow different rules: the number 2 is true like any other except 0, but the
 * text "2" is not among the known words and gives `undefined`. Case doesn't matter, so "YES" is
 * true.
 */
export function parseFlexibleBool(value: unknown): boolean | undefined {
  if (typeof value === 'boolean') return value;
  if (typeof value === 'number') return value !== 0;
  if (typeof value !== 'string') return undefined;
  const word = value.toLowerCase();
  if (['true', '1', 'yes'].includes(word)) return true;
  return ['false', '0', 'no'].includes(word) ? false : undefined;
}
