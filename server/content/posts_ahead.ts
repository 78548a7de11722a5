import { sql } from 'kysely';
import { present } from '../clock';
import type { Database } from '../database';
import { LEEWAY } from '../limits';
import { changeRows } from '../remove_rows';

const DAY = 24 * 60 * 60_000;

/** When this process began, by the clock. It only changes as the clock is set. */
const beginning = () => Math.round(present() - performance.now());

/**
 * Posts that were written while the clock was ahead would stay on top until their time comes. Gives a step that looks
 * whether the clock was set back since the last look, and takes them back with it. From the posts alone nobody could
 * tell whether the clock was ahead then or is behind now. A leap of more than a day is left alone, too: if it is a slip
 * of the operator, it would date all posts anew.
 */
export function bringingPostsBack(database: Database) {
  let begun = beginning();
  return async () => {
    const leap = begun - beginning();
    begun -= leap;
    if (leap <= LEEWAY || leap > DAY) return;
    const now = present();
    const ahead = sql<boolean>`published_at > ${now} AND published_at <= ${now + leap} AND published_at <= updated_at`;
    const back = sql`published_at = published_at - ${leap}, updated_at = updated_at - ${leap}`;
    await changeRows(database, 'posts', 'number', ahead, back);
  };
}
