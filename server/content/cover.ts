import type { PostDocument } from '../../src/documents/post_document';
import type { Database } from '../database/database';
import { createCoverImage, OUTPUT_IMAGE_TYPE } from '../images/images';
import { describeError, log } from '../log';
import { assetPath, fileUrl, pathOfUrl } from './file_references';
import { readWholeFile, storeFile } from './file_storage';

/**
 * Returns the URL of a small copy of the first image that the author uploaded, or an empty string.
 * Lists of posts show no others: external and embedded images can be of any size.
 */
export async function ensureCover(
  database: Database,
  userId: number,
  id: string,
  { blocks }: PostDocument,
) {
  const images = blocks.filter((block) => block.kind === 'image');
  const paths = images.map(({ url }) => pathOfUrl(url)).filter(Boolean);
  if (!paths.length) return '';
  const uploaded = await database
    .selectFrom('files')
    .where('path', 'in', paths)
    .where('user_id', '=', userId)
    .select(['path', 'size'])
    .execute();
  const firstPath = paths.find((path) => uploaded.some((file) => file.path === path));
  const image = uploaded.find((file) => file.path === firstPath);
  if (!image) return '';
  // Named after its image: concurrent requests create a single cover, and edited texts keep theirs.
  const path = assetPath(id, `cover-${image.path.split('/').at(-1)}`);
  const existing = await database
    .selectFrom('files')
    .where('path', '=', path)
    .where('user_id', '=', userId)
    .select('path')
    .executeTakeFirst();
  if (existing) return fileUrl(path);
  try {
    const bytes = await createCoverImage(
      () => readWholeFile(database, image.path, image.size),
      String(userId),
    );
    await storeFile(
      database,
      { path, document_id: id, user_id: userId, type: OUTPUT_IMAGE_TYPE },
      bytes,
    );
    return fileUrl(path);
  } catch (error) {
    log(`No cover for post ${id}: ${describeError(error)}`);
    return '';
  }
}
