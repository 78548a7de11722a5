import sharp from 'sharp';
import { firstPicture } from '../../src/community/content/excerpt';
import type { PostDocument } from '../../src/documents/post_document';
import type { Database } from '../database';
import { log, reasonOf } from '../log';
import { addressOf, pathFor, pathIn } from './document_files';

const WIDTH = 480;
const MOST_PIXELS = 50_000_000;
const LONGEST_ADDRESS = 2000;

/**
 * The address of a small copy of the first picture; a picture from elsewhere stands for itself. Older documents hold
 * whole pictures in place of addresses: too much for the lists, which carry the covers of many posts.
 */
export async function makeCover(database: Database, userId: number, id: string, { blocks }: PostDocument) {
  const url = firstPicture(blocks) ?? '';
  const files = database.selectFrom('files').where('user_id', '=', userId);
  const picture = await files.where('path', '=', pathIn(url)).select('bytes').executeTakeFirst();
  if (!picture) return url.length > LONGEST_ADDRESS ? '' : url;
  // Named after its picture: whoever publishes twice at once makes one cover, and changed texts keep theirs.
  const path = pathFor(id, `cover-${url.split('/').at(-1)}`);
  if (await files.where('path', '=', path).select('path').executeTakeFirst()) return addressOf(path);
  try {
    const image = sharp(picture.bytes, { limitInputPixels: MOST_PIXELS }).autoOrient();
    const bytes = await image.resize({ width: WIDTH, withoutEnlargement: true }).webp().toBuffer();
    await database
      .insertInto('files')
      .values({ path, document_id: id, user_id: userId, type: 'image/webp', bytes })
      .onConflict((made) => made.doNothing())
      .execute();
    return addressOf(path);
  } catch (error) {
    log(`No cover for post ${id}: ${reasonOf(error)}`);
    return url;
  }
}
