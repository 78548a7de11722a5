import { createHash } from 'node:crypto';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, test } from 'vitest';
import { migrations } from './migrations';
import { openSqliteFile } from './sqlite_file';

const RELEASED = 15;

test('changes no released migration, and adds new ones at the end: existing databases have run the others', () => {
  const digest = createHash('sha256').update(JSON.stringify(migrations.slice(0, RELEASED)));
  expect(digest.digest('hex').slice(0, 12)).toBe('049f440e1938');
});

/** Creates the database of an early version, in which files were stored as a whole. */
function createEarlyDatabase(dataFolder: string) {
  const version = 10;
  const file = new Sqlite(join(dataFolder, 'lumivar.db'));
  file.pragma('synchronous = OFF');
  for (const migration of migrations.slice(0, version)) {
    file.exec(typeof migration === 'string' ? migration : migration.sqlite);
  }
  const insert = (table: string, ...values: (string | number | Buffer | null)[]) =>
    file.prepare(`INSERT INTO ${table} VALUES (${values.map(() => '?')})`).run(...values);
  const addUser = file.prepare(
    `INSERT INTO users (id, phone, nickname, created_at, updated_at) VALUES (?, ?, ?, '', ?)`,
  );
  addUser.run(1, '13800138000', '安娜', 'renamed');
  const blocks = [{ type: 'image', content: { url: '/files/content/shown' } }];
  insert('posts', 1, 'post', 1, '旧文', '', '', '[]', null, 0, 1, 1, 1);
  insert('post_documents', 'post', JSON.stringify({ blocks }));
  for (const path of ['shown', 'unused']) {
    insert('files', path, 'post', 1, null, 'image/png', Buffer.alloc(600_000, path));
  }
  for (const [id, parent, deletedAt] of [
    [1, null, null],
    [2, null, null],
    [3, 2, null],
    [4, 1, 5],
  ]) {
    insert('comments', id, 'post', 1, parent, null, `${id}`, 1, deletedAt);
  }
  insert('comment_likes', 2, 1, 1);
  file.pragma(`user_version = ${version}`);
  file.close();
}

test('upgrades an early database with its files, comments and search index', () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'lumivar-'));
  createEarlyDatabase(dataFolder);
  const file = openSqliteFile(dataFolder);
  const rowsOf = (query: string) => file.prepare(query).raw().all();
  expect({
    files: rowsOf('SELECT path, size, until FROM files ORDER BY path'),
    parts: rowsOf('SELECT path, number, length(bytes) FROM file_parts ORDER BY path, number').slice(
      0,
      3,
    ),
    shown: rowsOf('SELECT * FROM shown_files'),
    scores: rowsOf('SELECT id, heat FROM comments'),
    renamed: rowsOf('SELECT user_id FROM renamed_users'),
  }).toEqual({
    files: [
      ['shown', 600_000, null],
      ['unused', 600_000, 0],
    ],
    parts: [
      ['shown', 0, 262_144],
      ['shown', 1, 262_144],
      ['shown', 2, 75_712],
    ],
    shown: [['post post', 'shown']],
    scores: [
      [1, 0],
      [2, 2],
      [3, 0],
      [4, 0],
    ],
    renamed: [[1]],
  });
  file.close();
});

test('rejects a database of a newer version, which it would damage', () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'lumivar-'));
  const file = new Sqlite(join(dataFolder, 'lumivar.db'));
  file.pragma(`user_version = ${migrations.length + 1}`);
  file.close();
  expect(() => openSqliteFile(dataFolder)).toThrow('written by a newer version');
});
