import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { PostDocument } from '../../src/documents/post_document';
import { openDatabase } from '../database';
import { bringingPostsBack } from './posts_ahead';
import { storedText, storePost } from './publish';
import { publishedPosts } from './read_posts';

const HOUR = 3_600_000;

test('posts come down from the top when the clock that was ahead is set back, and a slip of a year moves none', async () => {
  const now = Date.now();
  const clock = vi.spyOn(Date, 'now').mockReturnValue(now + 8 * HOUR);
  const database = await openDatabase({ dataFolder: mkdtempSync(join(tmpdir(), 'lumivar-')) });
  const author = { id: 1, nickname: '安娜' };
  await database
    .insertInto('users')
    .values({ ...author, created_at: '', updated_at: '' })
    .execute();
  const publish = (id: string, at?: number) =>
    database
      .transaction()
      .execute((step) => storePost(step, 'sqlite', author, { id, at }, storedText(id, PostDocument.empty())));
  const listed = async () => (await publishedPosts(database).orderBy('time', 'desc').execute()).map(({ id }) => id);
  const bringBack = bringingPostsBack(database);

  await publish('early');
  clock.mockReturnValue(now);
  await publish('late');
  await publish('tomorrow', now + 7 * HOUR);
  expect(await listed()).toEqual(['early', 'late']);
  await bringBack();
  expect(await listed()).toEqual(['late', 'early']);

  clock.mockReturnValue(now - 365 * 24 * HOUR);
  await bringBack();
  clock.mockReturnValue(now + 7 * HOUR);
  await bringBack();
  expect(await listed()).toEqual(['tomorrow', 'late', 'early']);
  await database.destroy();
});
