import { chmodSync, closeSync, existsSync, mkdirSync, openSync, statSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { describeError, log } from '../log';
import { StartupError } from '../settings';
import { migrateSqlite } from './migrations';

/**
 * Opens the database of a data folder, which only the user who runs the server can read. Throws if
 * it is damaged.
 */
export function openSqliteFile(folder: string): Sqlite.Database {
  const path = join(folder, 'lumivar.db');
  requireSqlite();
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    restrictPermissions(path);
    const hasLog = existsSync(`${path}-wal`);
    const file = new Sqlite(path);
    const wasClosed = file.pragma('journal_mode', { simple: true }) !== 'wal';
    if (!wasClosed) requireIntact(file, path, hasLog);
    file.pragma('journal_mode = WAL');
    file.pragma('foreign_keys = ON');
    file.pragma('secure_delete = ON'); // deleted data can't be read from the file either
    migrateSqlite(file);
    markCleanShutdown(file);
    return file;
  } catch (error) {
    const isDamaged =
      error instanceof CorruptionError ||
      /^SQLITE_(CORRUPT|NOTADB)/.test((error as { code?: string }).code ?? '');
    throw new StartupError(
      isDamaged
        ? `The database ${path} is damaged: ${describeError(error)}\nPut a backup in its place, as docs/operating.md says.`
        : `The data folder "${folder}" cannot be used: ${describeError(error)}\nAnother one, named with DATA_DIR, would start without your data.`,
    );
  }
}

/** Throws if the SQLite library is missing, or built for another Node.js version or system. */
function requireSqlite() {
  try {
    new Sqlite(':memory:').close();
  } catch (error) {
    throw new StartupError(
      `SQLite doesn't work here: ${describeError(error).split('\n')[0]}\nRun npm rebuild.`,
    );
  }
}

class CorruptionError extends Error {}

function restrictPermissions(path: string) {
  closeSync(openSync(path, 'a', 0o600));
  const { mode } = statSync(path);
  if (mode & 0o007) chmodSync(path, mode & 0o770);
}

/**
 * Throws if the file is damaged. One that wasn't closed properly may be a copy made while a server
 * wrote to it, with old and new pages side by side.
 */
function requireIntact(file: Sqlite.Database, path: string, hasLog: boolean) {
  const result = String(file.pragma('quick_check(1)', { simple: true }));
  if (result !== 'ok') throw new CorruptionError(result.replaceAll('\n', ' '));
  if (hasLog) return;
  if (!file.pragma('user_version', { simple: true })) {
    throw new CorruptionError(`it was copied without ${path}-wal and is empty`);
  }
  log(
    `${path} comes without ${path}-wal. If it was copied from a running server, its latest changes are missing.`,
  );
}

/** Marks the file as intact for the next start, unless another server still uses it. */
function markCleanShutdown(file: Sqlite.Database) {
  const close = file.close.bind(file);
  file.close = () => {
    try {
      file.pragma('journal_mode = DELETE');
    } catch {
      // still in use
    }
    return close();
  };
}
