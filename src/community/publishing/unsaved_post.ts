import type { JsonObject } from '../../app/json';
import { UnsavedWork } from '../../app/shell/unsaved_work';
import type { PostDocument } from '../../documents/post_document';
import type { PostRecord } from '../content/post_record';
import type { KnownCopies } from './server_copies';

/** All that an editor needs to go on with a text. */
export interface EditorSnapshot extends KnownCopies {
  document: PostDocument;
  /** Where files are by now, by their addresses in the text. */
  uploaded?: Record<string, string>;
}

/** `EditorSnapshot` as the device keeps it. */
export type StoredSnapshot = Omit<EditorSnapshot, 'document'> & { document: JsonObject };

/** A published post that its author changes. */
export type EditedPost = Pick<PostRecord, 'id' | 'categoryId'>;

export const UNSAVED_POSTS_KEY = 'unsaved_posts';

/** What one editor holds and no server has yet. */
export const unsavedPost = () => new UnsavedWork<StoredSnapshot>(UNSAVED_POSTS_KEY);

/** Whether it is a new text, or the changes to one post. */
export const isForPost =
  (postId?: string) =>
  ({ target }: StoredSnapshot) =>
    (target?.isPublished ? target.id : undefined) === postId;
