import type { PostDocument } from '../../src/documents/post_document';
import type { Database } from '../database';
import { log, reasonOf } from '../log';
import { MADE_TYPE, makeCover } from '../pictures';
import { addressOf, pathFor, pathIn } from './document_files';
import { readWhole, storeFile } from './stored_files';

/**
 * The address of a small copy of the first picture that the author brought here; empty without one. Lists of posts show
 * nothing else: what lies elsewhere, or in the text itself, can be of any size.
 */
export async function coverOf(database: Database, userId: number, id: string, { blocks }: PostDocument) {
  const files = database.selectFrom('files').where('user_id', '=', userId);
  const paths = blocks.flatMap((block) => (block.kind === 'image' ? pathIn(block.url) : [])).filter(Boolean);
  const known = paths.length ? await files.where('path', 'in', paths).select(['path', 'size']).execute() : [];
  const picture = paths.flatMap((path) => known.find((file) => file.path === path) ?? []).at(0);
  if (!picture) return '';
  // Named after its picture: whoever publishes twice at once makes one cover, and changed texts keep theirs.
  const path = pathFor(id, `cover-${picture.path.split('/').at(-1)}`);
  if (await files.where('path', '=', path).select('path').executeTakeFirst()) return addressOf(path);
  try {
    const bytes = await makeCover(() => readWhole(database, picture.path, picture.size), String(userId));
    await storeFile(database, { path, document_id: id, user_id: userId, type: MADE_TYPE }, bytes);
    return addressOf(path);
  } catch (error) {
    log(`No cover for post ${id}: ${reasonOf(error)}`);
    return '';
  }
}
