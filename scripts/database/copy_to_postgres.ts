import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { sql } from 'kysely';
import { indexStoredPost, type StoredPost } from '../../server/content/reindex';
import { openDatabase } from '../../server/database/database';
import { openSqliteFile } from '../../server/database/sqlite_file';
import type { Tables } from '../../server/database/tables';
import { StartupError } from '../../server/settings';

const BATCH_SIZE = 100;

/** Copies a data folder into an empty PostgreSQL database, in a single transaction. */
export async function copyToPostgres(dataFolder: string, databaseUrl: string) {
  if (!existsSync(join(dataFolder, 'lumivar.db'))) {
    throw new StartupError(`There is no data in "${dataFolder}". Name its folder with DATA_DIR.`);
  }
  const file = openSqliteFile(dataFolder);
  const database = await openDatabase({ dataFolder, databaseUrl });
  const rowsOf = <Row>(query: string, ...values: unknown[]) =>
    file.prepare(query).iterate(...values) as Iterable<Row>;
  try {
    await database.transaction().execute(async (trx) => {
      if (await trx.selectFrom('users').select('id').executeTakeFirst()) {
        throw new StartupError(
          'The database that DATABASE_URL names is not empty. Create another one for the copy.',
        );
      }
      const tables = `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT GLOB 'sqlite_*'
        AND name NOT GLOB 'post_words*' ORDER BY rowid`; // in order of creation: no table references a later one
      for (const { name } of [...rowsOf<{ name: keyof Tables }>(tables)]) {
        for (const rows of inBatches(rowsOf<never>(`SELECT * FROM ${name}`))) {
          await trx.insertInto(name).values(rows.map(withoutNullCharacters)).execute();
        }
      }
      const posts = `SELECT number, content, nickname FROM posts JOIN post_documents ON post_id = posts.id
        JOIN users ON users.id = author_id`;
      for (const post of rowsOf<StoredPost>(posts)) await indexStoredPost(trx, 'postgres', post);
      const identityColumns = sql<IdentityColumn>`SELECT table_name AS name, column_name AS key FROM information_schema.columns
        WHERE table_schema = current_schema() AND is_identity = 'YES'`;
      for (const { name, key } of (await identityColumns.execute(trx)).rows) {
        const last = `SELECT max(${key}) AS last FROM ${name} UNION SELECT seq FROM sqlite_sequence WHERE name = ?`;
        const highest = Math.max(
          ...[...rowsOf<{ last: number | null }>(last, name)].map((row) => row.last ?? 0),
        );
        if (highest) {
          await sql`SELECT setval(pg_get_serial_sequence(${name}, ${key}), ${highest})`.execute(
            trx,
          );
        }
      }
    });
  } finally {
    file.close();
    await database.destroy();
  }
}

/** An auto-incremented column, which doesn't reuse the numbers of deleted rows. */
interface IdentityColumn {
  name: string;
  key: string;
}

function* inBatches<Row>(rows: Iterable<Row>) {
  let batch: Row[] = [];
  for (const row of rows) {
    if (batch.push(row) < BATCH_SIZE) continue;
    yield batch;
    batch = [];
  }
  if (batch.length) yield batch;
}

/** Removes null characters, which PostgreSQL doesn't accept in text. */
const withoutNullCharacters = (row: object) =>
  Object.fromEntries(
    Object.entries(row).map(([name, value]) => [
      name,
      typeof value === 'string' ? value.replaceAll('\0', '') : value,
    ]),
  ) as never;
