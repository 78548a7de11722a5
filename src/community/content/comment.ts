import { findField, isObject, type JsonObject, requireObject } from '../../app/json';
import { booleanOf, integerOf, textOf } from '../../app/json_values';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { ANONYMOUS_NAME, type AuthorRef, parseAuthor } from './author';

/** A comment as sent by the server. */
export interface CommentRecord {
  id: number;
  content: string;
  createdAt?: LocalDateTime;
  likes: number;
  replyCount: number;
  /** The latest replies, if the server includes them. */
  replies?: CommentRecord[];
  /** The root comment of the thread; undefined for a root comment. */
  parentId?: number;
  /** The reply that this one responds to. */
  replyToId?: number;
  /** The author of that reply, if the server sends it. */
  replyToName?: string;
  author: AuthorRef;
  hasLiked: boolean;
}

export function parseComment(value: unknown): CommentRecord {
  const json = requireObject(value);
  const user = isObject(json.user) ? parseAuthor(json.user) : undefined;
  const { id } = json;
  if (!Number.isInteger(id)) throw new TypeError(`评论 ${id}`);
  return {
    id: id as number,
    content: textOf(json.content) ?? '',
    createdAt: findField(json, ['created_at', 'createdAt'], (time) =>
      LocalDateTime.tryParse(String(time)),
    ),
    likes: integerOf(json.likes) ?? 0,
    replyCount: integerOf(json.replies) ?? 0,
    replies: Array.isArray(json.answers) ? json.answers.map(parseComment) : undefined,
    parentId: idOf(json, 'parent_cid', 'parentCid'),
    replyToId: idOf(json, 'reply_to_cid', 'replyToCid'),
    replyToName: textOf(json.reply_to_name ?? undefined),
    author: {
      id: findField(json, ['userid', 'user_id'], textOf) ?? user?.id ?? '',
      nickname:
        findField(json, ['username', 'user_name'], textOf) ?? user?.nickname ?? ANONYMOUS_NAME,
      avatar: user?.avatar,
    },
    hasLiked: findField(json, ['has_liked', 'hasLiked'], booleanOf) ?? false,
  };
}

/** Treats 0 as a missing id. */
const idOf = (json: JsonObject, ...keys: string[]) => findField(json, keys, integerOf) || undefined;
