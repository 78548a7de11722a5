import type { PostDocument } from '../../src/documents/post_document';
import type { Database } from '../database';
import { createCoverImage, IMAGE_TYPE } from '../images';
import { describeError, log } from '../log';
import { assetPath, fileUrl, pathOfUrl } from './file_references';
import { readWholeFile, storeFile } from './file_storage';

/**
 * The address of a small copy of the first picture that the author brought here; empty without one. Lists of posts show
 * nothing else: what lies elsewhere, or in the text itself, can be of any size.
 */
export async function coverOf(database: Database, userId: number, id: string, { blocks }: PostDocument) {
  const files = database.selectFrom('files').where('user_id', '=', userId);
  const paths = blocks.flatMap((block) => (block.kind === 'image' ? pathOfUrl(block.url) : [])).filter(Boolean);
  const known = paths.length ? await files.where('path', 'in', paths).select(['path', 'size']).execute() : [];
  const image = paths.flatMap((path) => known.find((file) => file.path === path) ?? []).at(0);
  if (!image) return '';
  // Named after its picture: whoever publishes twice at once makes one cover, and changed texts keep theirs.
  const path = assetPath(id, `cover-${image.path.split('/').at(-1)}`);
  if (await files.where('path', '=', path).select('path').executeTakeFirst()) return fileUrl(path);
  try {
    const bytes = await createCoverImage(() => readWholeFile(database, image.path, image.size), String(userId));
    await storeFile(database, { path, document_id: id, user_id: userId, type: IMAGE_TYPE }, bytes);
    return fileUrl(path);
  } catch (error) {
    log(`No cover for post ${id}: ${describeError(error)}`);
    return '';
  }
}
