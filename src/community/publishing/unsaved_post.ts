import type { JsonObject } from '../../app/json';
import { UnsavedWork } from '../../app/shell/unsaved';
import type { PostDocument } from '../../documents/post_document';
import type { PostRecord } from '../content/post_record';
import type { KnownCopies } from './server_copies';

/** All that an editor needs to go on with a text. */
export interface Work extends KnownCopies {
  document: PostDocument;
  /** Where files are by now, by their addresses in the text. */
  uploaded?: Record<string, string>;
}

/** `Work` as the device keeps it. */
export type KeptWork = Omit<Work, 'document'> & { document: JsonObject };

/** A published post that its author changes. */
export type EditedPost = Pick<PostRecord, 'id' | 'categoryId'>;

export const UNSAVED_POSTS = 'unsaved_posts';

/** What one editor holds and no server has yet. */
export const unsavedPost = () => new UnsavedWork<KeptWork>(UNSAVED_POSTS);

/** Whether it is a new text, or the changes to one post. */
export const belongsTo =
  (postId?: string) =>
  ({ target }: KeptWork) =>
    (target?.isPublished ? target.id : undefined) === postId;
