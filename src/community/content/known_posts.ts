import { observable, runInAction } from 'mobx';
import { deletedPosts } from './deleted_posts';
import type { PostRecord } from './post_record';

/** Every post that the server has told of, once: a like given on one page shows on all others. */
const posts = new Map<string, PostRecord>();

/** The reader's folders that hold a post, where they were asked for since a list told of it. */
export const foldersOfPost = observable.map<string, readonly string[]>();

/** The object that other lists show already, brought up to date by what the server tells now. */
export function toldPost(told: PostRecord): PostRecord {
  return runInAction(() => {
    deletedPosts.delete(told.id); // it may only have waited for another time
    return Object.assign(knownPost(told), told);
  });
}

/** The same for a post that the device has kept, which may be old. */
export function knownPost(post: PostRecord): PostRecord {
  if (!posts.has(post.id)) posts.set(post.id, post);
  return posts.get(post.id)!;
}
