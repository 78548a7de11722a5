import { statfsSync } from 'node:fs';
import { Socket } from 'node:net';
import type Sqlite from 'better-sqlite3';
import {
  type Dialect,
  Kysely,
  PostgresDialect,
  type RawBuilder,
  SqliteDialect,
  sql,
  type Transaction,
} from 'kysely';
import pg from 'pg';
import { setDatabaseTime } from '../clock';
import { ApiError, DISK_FULL_MESSAGE } from '../errors';
import { KeyedSemaphore } from '../limits/concurrency_limit';
import { FairQueue } from '../limits/fair_queue';
import { describeError, log } from '../log';
import { type Settings, StartupError } from '../settings';
import { BackgroundReader } from './background_reader';
import { Checkpoints } from './checkpoints';
import { migratePostgres } from './migrations';
import { openSqliteFile } from './sqlite_file';
import type { Tables } from './tables';

const MIN_FREE_BYTES = 200_000_000;

/** What only a SQLite database has. */
interface SqliteParts {
  folder: string;
  checkpoints: Checkpoints;
  reader: BackgroundReader;
}

/** The database: a SQLite file, or a PostgreSQL database that several servers can share. */
export class Database extends Kysely<Tables> {
  private readonly userLocks = new KeyedSemaphore(1);

  constructor(
    dialect: Dialect,
    readonly kind: 'sqlite' | 'postgres',
    private readonly sqlite?: SqliteParts,
    /** Runs slow queries one at a time. Users take turns. */
    readonly slowQueryQueue = new FairQueue(1),
  ) {
    super({ dialect });
  }

  /**
   * Throws if the disk is nearly full. The remaining space is reserved for the sessions of readers,
   * which are renewed every two hours. PostgreSQL doesn't report the free space of its disk.
   */
  requireDiskSpace() {
    if (!this.sqlite) return;
    const { folder } = this.sqlite;
    const { bavail, bsize } = statfsSync(folder);
    if (bavail * bsize >= MIN_FREE_BYTES) return;
    log(`The disk of ${folder} is nearly full: posts, drafts and files are rejected.`);
    throw new ApiError(507, DISK_FULL_MESSAGE);
  }

  /**
   * Runs a query that may take long, without blocking other requests. Call it in a task of
   * `slowQueryQueue`.
   */
  async runSlowQuery<Row>(query: RawBuilder<Row>): Promise<Row[]> {
    if (this.sqlite) return this.sqlite.reader.read(query.compile(this));
    return (await query.execute(this)).rows;
  }

  /** Waits while the write-ahead log is too long. Await it before large writes. */
  async waitForCheckpoint() {
    await this.sqlite?.checkpoints.blockingCheckpoint;
  }

  /** Erases deleted data from the database files. PostgreSQL does that on its own schedule. */
  async purgeDeleted() {
    await this.sqlite?.checkpoints.truncateLog();
  }

  /**
   * Sets `now()` by the clock of PostgreSQL. Call it regularly, since clocks are corrected while
   * the server runs.
   */
  async syncClock() {
    if (this.kind === 'sqlite') return;
    const query = sql<{
      now: number;
    }>`SELECT floor(extract(epoch FROM clock_timestamp()) * 1000)::bigint AS now`;
    setDatabaseTime((await query.execute(this)).rows[0].now);
  }

  override async destroy() {
    await this.sqlite?.reader.close();
    await this.sqlite?.checkpoints.close();
    await super.destroy();
  }

  /**
   * Runs a transaction for a user. Transactions of the same user run one after another, so that a
   * count taken at the start, such as that of their drafts, still holds at the end.
   */
  async userTransaction<Result>(
    userId: number,
    callback: (trx: Transaction<Tables>) => Promise<Result>,
  ): Promise<Result> {
    // Waiting in the database would occupy a connection.
    const release = await this.userLocks.acquire(String(userId));
    const result = this.transaction().execute(async (trx) => {
      if (this.kind === 'postgres') {
        await trx
          .selectFrom('users')
          .select('id')
          .where('id', '=', userId)
          .forNoKeyUpdate()
          .execute();
      }
      return callback(trx);
    });
    return result.finally(release);
  }
}

export const openDatabase = ({
  dataFolder,
  databaseUrl,
}: Pick<Settings, 'dataFolder' | 'databaseUrl'>) =>
  databaseUrl ? openPostgres(databaseUrl) : openSqlite(dataFolder);

function openSqlite(folder: string): Database {
  const file = openSqliteFile(folder);
  cacheStatements(file);
  file.pragma('wal_autocheckpoint = 250000'); // only a fallback for the worker thread
  const slowQueryQueue = new FairQueue(1);
  const checkpoints = new Checkpoints(file.name, slowQueryQueue);
  const reader = new BackgroundReader(file.name);
  const dialect = new SqliteDialect({ database: file });
  return new Database(dialect, 'sqlite', { folder, checkpoints, reader }, slowQueryQueue);
}

const MAX_CACHED_STATEMENTS = 1000; // statements with lists of values differ each time
const MAX_CACHED_LENGTH = 5000; // longer ones contain such a list, and take much memory

/**
 * Caches prepared statements, since preparing one takes longer than running it. Transactions lock
 * the database when they begin: they would fail later if another process had written in between.
 */
function cacheStatements(file: Sqlite.Database) {
  const statements = new Map<string, Sqlite.Statement>();
  const prepare = file.prepare.bind(file) as (text: string) => Sqlite.Statement;
  file.prepare = ((text: string) => {
    const cached = statements.get(text);
    if (cached) return cached;
    const statement = prepare(text === 'begin' ? 'begin immediate' : text);
    if (text.length > MAX_CACHED_LENGTH) return statement;
    if (statements.size === MAX_CACHED_STATEMENTS) statements.clear();
    statements.set(text, statement);
    return statement;
  }) as typeof file.prepare;
}

const INT8_OID = 20;
const CONNECT_TIMEOUT_MS = 20_000;
const INACTIVITY_TIMEOUT_MS = 60_000; // clients time out after 45 seconds

async function openPostgres(url: string): Promise<Database> {
  pg.types.setTypeParser(INT8_OID, Number); // for counts and times, which would be strings
  try {
    await migratePostgres(url);
  } catch (error) {
    throw new StartupError(
      `The database that DATABASE_URL names cannot be used: ${describeError(error)}`,
    );
  }
  const pool = new pg.Pool({
    connectionString: url,
    connectionTimeoutMillis: CONNECT_TIMEOUT_MS,
    stream: createSocket,
  });
  pool.on('error', (error) => log(`Lost a database connection: ${describeError(error)}`));
  // A query on a broken connection rejects by itself, but without this listener the process would
  // exit.
  pool.on('connect', (client) => client.on('error', () => {}));
  const database = new Database(new PostgresDialect({ pool }), 'postgres');
  await database.syncClock();
  return database;
}

/**
 * Connections to a database that disappears from the network would otherwise hang for a quarter of
 * an hour.
 */
function createSocket() {
  const socket = new Socket().setTimeout(INACTIVITY_TIMEOUT_MS);
  return socket.on('timeout', () => socket.destroy(new Error('The database does not respond')));
}
