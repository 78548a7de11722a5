import { PostRecord } from '../../src/community/content/post_record';

/** Returns posts with these ids and generated titles. */
export const createPosts = (...ids: number[]) =>
  ids.map((id) => new PostRecord({ id: `${id}`, title: `帖子${id}` }));

export const numericIdsOf = (posts: readonly PostRecord[]) => posts.map(({ id }) => Number(id));
