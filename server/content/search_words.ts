import { type RawBuilder, sql, type Transaction } from 'kysely';
import type { Database } from '../database';
import type { Tables } from '../tables';

/** PostgreSQL keeps no places in a text beyond this one. */
const LONGEST_TEXT = 16_000;
const MOST_FOUND = 1000;

/**
 * Full-text indexes split texts at blanks, and Chinese has none. So a text goes into the index as its pairs of
 * neighbouring signs, each pair written as the eight digits of its two codes, and is found by any piece of it.
 */
export function pairsOf(text: string): string[] {
  return wordsOf(text.slice(0, LONGEST_TEXT)).flatMap((word) => [...pairsIn(word), codeOf(word.at(-1)!)]);
}

export async function indexPost(step: Transaction<Tables>, kind: Database['kind'], number: number, text: string) {
  const pairs = pairsOf(text);
  const query =
    kind === 'sqlite'
      ? sql`INSERT OR REPLACE INTO post_words (rowid, words) VALUES (${number}, ${pairs.join(' ')})`
      : sql`INSERT INTO post_words (number, words) VALUES (${number}, ${placesOf(pairs)}::tsvector)
            ON CONFLICT (number) DO UPDATE SET words = excluded.words`;
  await query.execute(step);
}

/** The numbers of the newest posts that hold every word of a search, newest first. */
export async function findPosts(database: Database, keyword: string): Promise<number[]> {
  const words = wordsOf(keyword);
  if (!words.length) return [];
  const { rows } = await (database.kind === 'sqlite' ? inSqlite(words) : inPostgres(words)).execute(database);
  return rows.map(({ number }) => number);
}

function inSqlite(words: string[]): RawBuilder<{ number: number }> {
  const match = words.map((word) => (word.length === 1 ? `"${codeOf(word)}" *` : `"${pairsIn(word).join(' ')}"`));
  return sql`SELECT rowid AS number FROM post_words WHERE post_words MATCH ${match.join(' AND ')}
    ORDER BY rowid DESC LIMIT ${MOST_FOUND}`;
}

function inPostgres(words: string[]): RawBuilder<{ number: number }> {
  const match = words.map((word) => (word.length === 1 ? `${codeOf(word)}:*` : `(${pairsIn(word).join(' <-> ')})`));
  return sql`SELECT number FROM post_words WHERE words @@ ${match.join(' & ')}::tsquery
    ORDER BY number DESC LIMIT ${MOST_FOUND}`;
}

/** Wide and narrow forms, capitals and small letters are the same to a search. */
const wordsOf = (text: string) => text.normalize('NFKC').toLowerCase().split(/\s+/).filter(Boolean);

const pairsIn = (word: string) =>
  Array.from({ length: word.length - 1 }, (_, i) => codeOf(word[i]) + codeOf(word[i + 1]));

const codeOf = (sign: string) => sign.charCodeAt(0).toString(16).padStart(4, '0');

function placesOf(pairs: string[]): string {
  const places = new Map<string, number[]>();
  pairs.forEach((pair, index) => {
    const known = places.get(pair);
    if (known) known.push(index + 1);
    else places.set(pair, [index + 1]);
  });
  return [...places].map(([pair, numbers]) => `${pair}:${numbers.join(',')}`).join(' ');
}
