import { observable, runInAction } from 'mobx';
import { findField, type JsonObject } from '../../app/json';
import { booleanOf, integerOf, listAt, textOf } from '../../app/json_values';
import { deletedPosts } from './deleted_posts';
import { PostRecord } from './post_record';

/** All posts that were loaded, one object each, so that a like on one page shows on all others. */
const posts = new Map<string, PostRecord>();

/** The user's folders that contain a post, if loaded after the last list that included it. */
export const folderIdsByPost = observable.map<string, readonly string[]>();

/** Returns the shared object of a post, updated with the data from the server. */
export function upsertPost(json: JsonObject): PostRecord {
  const post = getOrInsertPost(PostRecord.fromJson(json));
  post.merge(json);
  runInAction(() => deletedPosts.delete(post.id)); // it may only have been scheduled for later
  return post;
}

/**
 * Returns the shared object of a post without updating it, since the given one may be an old copy
 * from the device.
 */
export function getOrInsertPost(post: PostRecord): PostRecord {
  if (!posts.has(post.id)) posts.set(post.id, post);
  return posts.get(post.id)!;
}

/** One page of a list of posts. */
export interface PostList {
  posts: PostRecord[];
  total: number;
  hasMore: boolean;
  /** The start of the next page. */
  cursor?: string;
}

/** The keys under which lists contain their posts. */
export const POSTS_FIELD_NAMES = ['items', 'data', 'posts'];

export function parsePostList(json: JsonObject): PostList {
  const posts = listAt(json, ...POSTS_FIELD_NAMES).map(upsertPost);
  const cursor = findField(json, ['next_cursor', 'cursor'], textOf);
  return {
    posts,
    total: integerOf(json.total) ?? posts.length,
    hasMore: booleanOf(json.has_more ?? undefined) ?? cursor !== undefined,
    cursor,
  };
}
