import { assetUrl } from '../../app/asset_url';
import { firstOf, isObject, type JsonObject } from '../../app/json';
import { textOf } from './json_values';

/** Who wrote a post or a comment. */
export interface AuthorRef {
  /** Empty when it isn't known. */
  id: string;
  nickname: string;
  avatar?: string;
}

export const ANONYMOUS = '匿名用户';

/** Some servers write null as a word. */
const nameOf = (value: unknown) => (value === 'null' ? undefined : textOf(value));

const ID_KEYS = ['id', 'user_id', 'userId'];
const NAME_KEYS = ['nickname', 'name', 'user_name', 'username', 'user_nickname'];
const AVATAR_KEYS = ['avatar', 'avatar_url', 'user_avatar', 'userAvatar'];

/** The author of a post, who may stand in an object of their own, beside it in the post, or in both. */
export function authorOfPost(post: JsonObject): AuthorRef {
  const own = [post.author, post.user].find(isObject) ?? {};
  const named = nameOf(post.author);
  const nickname = firstOf(own, NAME_KEYS, nameOf);
  const avatar =
    firstOf(own, AVATAR_KEYS, nameOf) ?? firstOf(post, ['author_avatar', 'authorAvatar', ...AVATAR_KEYS], nameOf);
  return {
    id:
      firstOf(own, ID_KEYS, nameOf) ||
      named ||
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
