import { randomUUID } from 'node:crypto';
import sharp from 'sharp';
import { firstPicture } from '../../src/community/content/excerpt';
import type { PostDocument } from '../../src/community/document/post_document';
import type { Database } from '../database';
import { addressOf, pathFor, pathIn } from './document_files';

const WIDTH = 480;
const MOST_PIXELS = 50_000_000;

/** The address of a small copy of the first picture; a picture from elsewhere stands for itself. */
export async function makeCover(database: Database, userId: number, id: string, { blocks }: PostDocument) {
  const url = firstPicture(blocks) ?? '';
  const picture = await database
    .selectFrom('files')
    .where('path', '=', pathIn(url))
    .where('user_id', '=', userId)
    .select('bytes')
    .executeTakeFirst();
  const covers = database.deleteFrom('files').where('document_id', '=', id).where('path', 'like', '%/cover-%');
  await covers.execute();
  if (!picture) return url;
  try {
    const image = sharp(picture.bytes, { limitInputPixels: MOST_PIXELS }).autoOrient();
    const bytes = await image.resize({ width: WIDTH, withoutEnlargement: true }).webp().toBuffer();
    const path = pathFor(id, `cover-${randomUUID()}`);
    await database
      .insertInto('files')
      .values({ path, document_id: id, user_id: userId, type: 'image/webp', bytes })
      .execute();
    return addressOf(path);
  } catch (error) {
    console.error(`No cover of ${url}: ${error}`);
    return url;
  }
}
