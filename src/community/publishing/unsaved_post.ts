import type { JsonObject } from '../../app/json';
import { UnsavedWorkBackup } from '../../app/shell/unsaved_work';
import type { PostDocument } from '../../documents/post_document';
import type { PostRecord } from '../content/post_record';
import type { ServerCopiesSnapshot } from './server_copies';

/** All that an editor needs to continue a document. */
export interface EditorSnapshot extends ServerCopiesSnapshot {
  document: PostDocument;
  /** The new URLs of files by those in the document. */
  uploaded?: Record<string, string>;
}

/** An `EditorSnapshot` as stored on the device. */
export type StoredSnapshot = Omit<EditorSnapshot, 'document'> & { document: JsonObject };

/** A published post that its author edits. */
export type EditedPost = Pick<PostRecord, 'id' | 'categoryId'>;

export const UNSAVED_POSTS_KEY = 'unsaved_posts';

/** The unsaved changes of one editor. */
export const createUnsavedPostBackup = () =>
  new UnsavedWorkBackup<StoredSnapshot>(UNSAVED_POSTS_KEY);

/** Whether the changes belong to the given post or, without an id, to a new one. */
export const isForPost =
  (postId?: string) =>
  ({ target }: StoredSnapshot) =>
    (target?.isPublished ? target.id : undefined) === postId;
