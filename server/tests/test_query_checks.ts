import Sqlite from 'better-sqlite3';

/**
 * What is read as a whole: tables with few rows, and posts in the order of an index, of which a
 * page needs the first.
 */
const ALLOWED_SCANS =
  /^SCAN (sqlite_\w+|leaving_users|renamed_users|posts USING INDEX posts_by_time|post_words VIRTUAL|.*ROW)\b/;

/**
 * Makes SQLite reject, in tests, what fails only with PostgreSQL or with many users: empty lists of
 * values, and queries that search or sort a whole table for lack of an index.
 */
export function rejectUnsoundQueries() {
  const database = Sqlite.prototype as { prepare(query: string): Sqlite.Statement };
  const { prepare } = database;
  const checked = new Set<string>();
  database.prepare = function (query) {
    const isNew =
      /^(select|insert|update|delete)\b.*\b(in|where|order by)\b/is.test(query) &&
      !checked.has(query);
    checked.add(query);
    if (isNew) {
      if (/\bin \(\s*\)/i.test(query)) {
        throw new Error(`PostgreSQL rejects an empty list: ${query}`);
      }
      const parameters = Array(query.split('?').length - 1).fill(null);
      const plan = prepare.call(this, `EXPLAIN QUERY PLAN ${query}`).all(...parameters) as {
        detail: string;
      }[];
      const scan = plan.find(
        ({ detail }) => /^SCAN|AUTOMATIC/.test(detail) && !ALLOWED_SCANS.test(detail),
      );
      if (scan) throw new Error(`${scan.detail} reads the whole table: ${query}`);
    }
    return prepare.call(this, query);
  };
}
