import { setTimeout as pause } from 'node:timers/promises';
import { parentPort, workerData } from 'node:worker_threads';
import Sqlite from 'better-sqlite3';

// Emptying the log waits for readers, such as a backup, and blocks all writers meanwhile. Hence the
// short timeout.
const file = new Sqlite(workerData, { timeout: 20 });

const MAX_ATTEMPTS = 20;

/** Copies the log and truncates it. Returns false if a reader still uses it. */
function truncate() {
  // Copies most of it first, so that writers are blocked only briefly.
  file.pragma('wal_checkpoint(PASSIVE)');
  return file.pragma('wal_checkpoint(TRUNCATE)')[0].busy === 0;
}

// An update replaces this file while the server runs, which may start the thread only afterwards:
// keep the commands of the previous version. It sends `end`, and would otherwise wait for the
// thread until it is killed after 90 seconds.
parentPort.on('message', async (command) => {
  if (command === 'close' || command === 'end') {
    file.close();
    parentPort.close();
    return;
  }
  file.pragma('wal_checkpoint(PASSIVE)'); // doesn't block writers
  if (command === 'truncate') truncate();
  if (command === 'truncateFully') {
    for (let attempt = 0; attempt < MAX_ATTEMPTS && !truncate(); attempt++) await pause(250);
  }
  parentPort.postMessage('done');
});
