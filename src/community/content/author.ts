import { assetUrl } from '../../app/asset_url';
import { firstOf, isObject, type JsonObject } from '../../app/json';
import { textOf } from './read';

/** Who wrote a post or a comment. */
export interface AuthorRef {
  /** Empty when it isn't known. */
  id: string;
  nickname: string;
  avatar?: string;
}

export const NAMELESS = '匿名用户';

/** Some servers write null as a word. */
const nameOf = (value: unknown) => (value === 'null' ? undefined : textOf(value));

const IDS = ['id', 'user_id', 'userId'];
const NAMES = ['nickname', 'name', 'user_name', 'username', 'user_nickname'];
const AVATARS = ['avatar', 'avatar_url', 'user_avatar', 'userAvatar'];

/** The author of a post, who may stand in an object of their own, beside it in the post, or in both. */
export function authorOfPost(post: JsonObject): AuthorRef {
  const own = [post.author, post.user].find(isObject) ?? {};
  const named = nameOf(post.author);
  const nickname = firstOf(own, NAMES, nameOf);
  const avatar = firstOf(own, AVATARS, nameOf) ?? firstOf(post, ['author_avatar', 'authorAvatar', ...AVATARS], nameOf);
  return {
    id:
      firstOf(own, IDS, nameOf) ||
      named ||
      (firstOf(post, ['user_id', 'author_id', 'userid', 'authorId'], nameOf) ?? ''),
    nickname:
      (nickname !== NAMELESS && nickname) ||
      (firstOf(post, ['author_name', 'nickname', 'user_name', 'username'], nameOf) ?? NAMELESS),
    avatar: assetUrl(avatar, avatar?.startsWith('avatars/') ? 'user/' : ''),
  };
}

export const authorOfComment = (user: JsonObject): AuthorRef => ({
  id: firstOf(user, IDS, nameOf) ?? '',
  nickname: firstOf(user, ['nickname', 'name'], nameOf) ?? NAMELESS,
  avatar: assetUrl(firstOf(user, ['avatar', 'avatar_url'], nameOf), 'user/'),
});
