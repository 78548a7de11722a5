import type { JsonObject } from '../app/json';
import { StoredList } from '../app/stores/stored_list';
import { userKey } from '../app/stores/user_preferences';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { PostRecord } from './content/post_record';

/** A post that the user has opened on this device. */
export interface PostHistoryEntry {
  id: string;
  post: PostRecord;
  viewedAt: LocalDateTime;
}

const MAX_ENTRIES = 100;

const list = new StoredList<PostHistoryEntry>(
  () => userKey('post_history'),
  parseEntry,
  serializeEntry,
);

/** The posts that the user has viewed, newest first. */
export const postHistory = {
  get entries() {
    return list.entries;
  },

  /** Moves a post to the front. A missing cover or summary is taken from the previous entry. */
  recordPostView: (post: PostRecord) =>
    list.update((entries) => {
      const previous = entries.find(({ id }) => id === post.id)?.post;
      const { cover = previous?.cover, summary = previous?.summary } = post;
      const viewed = new PostRecord({ ...post, cover, summary });
      const others = entries.filter(({ id }) => id !== post.id);
      return [{ id: post.id, post: viewed, viewedAt: LocalDateTime.now() }, ...others].slice(
        0,
        MAX_ENTRIES,
      );
    }),

  /** Updates the entry of a post without moving it, if there is one. */
  update: (post: PostRecord) =>
    list.update((entries) =>
      entries.some(({ id }) => id === post.id)
        ? entries.map((entry) =>
            entry.id === post.id ? { ...entry, post: new PostRecord({ ...post }) } : entry,
          )
        : entries,
    ),

  remove: (id: string) => list.update((entries) => entries.filter((entry) => entry.id !== id)),
  clear: () => list.update(() => []),
};

function parseEntry(json: JsonObject): PostHistoryEntry {
  const post = PostRecord.fromJson(json);
  const viewedAt = LocalDateTime.tryParse(String(json.viewedAt)) ?? LocalDateTime.now();
  if (!post.id) throw new TypeError('历史记录格式错误');
  return { id: post.id, post, viewedAt };
}

function serializeEntry({ post, viewedAt }: PostHistoryEntry): string {
  return JSON.stringify({
    id: post.id,
    title: post.title,
    image: post.cover,
    avatar: post.author.avatar,
    nickname: post.author.nickname,
    authorId: post.author.id,
    likes: post.likes,
    content: post.summary,
    hasLiked: post.hasLiked,
    isFavorited: post.isFavorited,
    viewedAt: viewedAt.toIso(),
  });
}
