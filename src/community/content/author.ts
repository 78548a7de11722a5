import { assetUrl } from '../../app/asset_url';
import { firstOf, isObject, type JsonObject } from '../../app/json';
import { textOf } from './json_values';

/** The author of a post or comment. */
export interface AuthorRef {
  /** Empty if unknown. */
  id: string;
  nickname: string;
  avatar?: string;
}

export const ANONYMOUS = '匿名用户';

/** Some servers send null as a string. */
const nameOf = (value: unknown) => (value === 'null' ? undefined : textOf(value));

const ID_KEYS = ['id', 'user_id', 'userId'];
const NAME_KEYS = ['nickname', 'name', 'user_name', 'username', 'user_nickname'];
const AVATAR_KEYS = ['avatar', 'avatar_url', 'user_avatar', 'userAvatar'];

/** Reads the author of a post from a nested object, from fields of the post itself, or from both. */
export function authorOfPost(post: JsonObject): AuthorRef {
  const nested = [post.author, post.user].find(isObject) ?? {};
  const authorId = nameOf(post.author);
  const nickname = firstOf(nested, NAME_KEYS, nameOf);
  const avatar =
    firstOf(nested, AVATAR_KEYS, nameOf) ?? firstOf(post, ['author_avatar', 'authorAvatar', ...AVATAR_KEYS], nameOf);
  return {
    id:
      firstOf(nested, ID_KEYS, nameOf) ||
      authorId ||
      (firstOf(post, ['user_id', 'author_id', 'userid', 'authorId'], nameOf) ?? ''),
    nickname:
      (nickname !== ANONYMOUS && nickname) ||
      (firstOf(post, ['author_name', 'nickname', 'user_name', 'username'], nameOf) ?? ANONYMOUS),
    avatar: assetUrl(avatar, avatar?.startsWith('avatars/') ? 'user/' : ''),
  };
}

export const authorOfComment = (user: JsonObject): AuthorRef => ({
  id: firstOf(user, ID_KEYS, nameOf) ?? '',
  nickname: firstOf(user, ['nickname', 'name'], nameOf) ?? ANONYMOUS,
  avatar: assetUrl(firstOf(user, ['avatar', 'avatar_url'], nameOf), 'user/'),
});
