import { assetUrl } from '../../app/asset_url';
import { findField, isObject, type JsonObject } from '../../app/json';
import { textOf } from '../../app/json_values';

/** The author of a post or comment. */
export interface AuthorRef {
  /** Empty if unknown. */
  id: string;
  nickname: string;
  avatar?: string;
}

export const ANONYMOUS_NAME = '匿名用户';

/** Some servers send null as a string. */
const nameOf = (value: unknown) => (value === 'null' ? undefined : textOf(value));

const ID_KEYS = ['id', 'user_id', 'userId'];
const NAME_KEYS = ['nickname', 'name', 'user_name', 'username', 'user_nickname'];
const AVATAR_KEYS = ['avatar', 'avatar_url', 'user_avatar', 'userAvatar'];

/**
 * Reads the author of a post from a nested object, from fields of the post itself, or from both.
 */
export function parsePostAuthor(post: JsonObject): AuthorRef {
  const nested = [post.author, post.user].find(isObject) ?? {};
  const nestedId = findField(nested, ID_KEYS, nameOf);
  const nestedName = findField(nested, NAME_KEYS, nameOf);
  const id = findField(post, ['user_id', 'author_id', 'userid', 'authorId'], nameOf) ?? '';
  const nickname =
    findField(post, ['author_name', 'nickname', 'user_name', 'username'], nameOf) ?? ANONYMOUS_NAME;
  const avatar =
    findField(nested, AVATAR_KEYS, nameOf) ??
    findField(post, ['author_avatar', 'authorAvatar', ...AVATAR_KEYS], nameOf);
  return {
    id: nestedId || nameOf(post.author) || id,
    nickname: nestedName && nestedName !== ANONYMOUS_NAME ? nestedName : nickname,
    avatar: assetUrl(avatar, avatar?.startsWith('avatars/') ? 'user/' : ''),
  };
}

export const parseAuthor = (user: JsonObject): AuthorRef => ({
  id: findField(user, ID_KEYS, nameOf) ?? '',
  nickname: findField(user, ['nickname', 'name'], nameOf) ?? ANONYMOUS_NAME,
  avatar: assetUrl(findField(user, ['avatar', 'avatar_url'], nameOf), 'user/'),
});
