import { firstOf, isObject, type JsonObject, requireObject } from '../../app/json';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { ANONYMOUS, type AuthorRef, authorOfComment } from './author';
import { booleanOf, integerOf, textOf } from './json_values';

/** A comment as the server tells it. */
export interface CommentRecord {
  id: number;
  content: string;
  createdAt?: LocalDateTime;
  likes: number;
  /** How many replies stand below it. */
  replyCount: number;
  /** The last of them, where the server sends some along. */
  replies?: CommentRecord[];
  /** The comment that it stands below; none for one that stands by itself. */
  parentId?: number;
  /** The reply that it answers. */
  replyToId?: number;
  /** Who wrote that, where the server tells. */
  replyToName?: string;
  author: AuthorRef;
  hasLiked: boolean;
}

export function parseComment(value: unknown): CommentRecord {
  const json = requireObject(value);
  const user = isObject(json.user) ? authorOfComment(json.user) : undefined;
  const { id } = json;
  if (!Number.isInteger(id)) throw new TypeError(`评论 ${id}`);
  return {
    id: id as number,
    content: textOf(json.content) ?? '',
    createdAt: firstOf(json, ['created_at', 'createdAt'], (time) => LocalDateTime.tryParse(String(time))),
    likes: integerOf(json.likes) ?? 0,
    replyCount: integerOf(json.replies) ?? 0,
    replies: Array.isArray(json.answers) ? json.answers.map(parseComment) : undefined,
    parentId: idOf(json, 'parent_cid', 'parentCid'),
    replyToId: idOf(json, 'reply_to_cid', 'replyToCid'),
    replyToName: textOf(json.reply_to_name ?? undefined),
    author: {
      id: firstOf(json, ['userid', 'user_id'], textOf) ?? user?.id ?? '',
      nickname: firstOf(json, ['username', 'user_name'], textOf) ?? user?.nickname ?? ANONYMOUS,
      avatar: user?.avatar,
    },
    hasLiked: firstOf(json, ['has_liked', 'hasLiked'], booleanOf) ?? false,
  };
}

/** 0 is an id that names nothing. */
const idOf = (json: JsonObject, ...keys: string[]) => firstOf(json, keys, integerOf) || undefined;
