import { existsSync, renameSync, rmSync } from 'node:fs';
import { sql } from 'kysely';
import { openDatabase } from '../../../server/database/database';
import { addSamples } from '../../database/sample_community';

const FOLDER = '.cache/crowded_community';
const SESSIONS = 1_000_000;

/**
 * Returns the data folder of a community with 100,000 posts and a million sessions. Creates it on
 * the first call.
 */
export async function ensureLargeCommunity(): Promise<string> {
  if (existsSync(FOLDER)) return FOLDER;
  console.log('\nFilling a community with 100,000 posts, once: this takes a minute …');
  const unfinished = `${FOLDER}.new`;
  rmSync(unfinished, { recursive: true, force: true });
  const database = await openDatabase({ dataFolder: unfinished });
  const size = { people: 2000, posts: 100_000, comments: 400_000, likes: 600_000 };
  const { userId } = await addSamples(database, size);
  await sql`
    WITH RECURSIVE numbers (number) AS (SELECT 0 UNION ALL SELECT number + 1 FROM numbers WHERE number < ${SESSIONS})
    INSERT INTO sessions (user_id, name, access_hash, access_until, refresh_hash, until)
    SELECT ${userId} + number % ${size.people}, hex(randomblob(16)), '', 0, '', ${Date.now()} + number * 10000
    FROM numbers`.execute(database);
  await database.destroy();
  renameSync(unfinished, FOLDER);
  return FOLDER;
}
