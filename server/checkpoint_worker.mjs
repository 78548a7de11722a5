import { setTimeout as pause } from 'node:timers/promises';
import { parentPort, workerData } from 'node:worker_threads';
import Sqlite from 'better-sqlite3';

// Emptying the log waits for whoever reads, such as a back-up, and everybody who writes waits with it: so not for long.
const file = new Sqlite(workerData, { timeout: 20 });

const TRIES = 20;

/** Copies the log and begins it anew; false when somebody reads what stands there. */
function shorten() {
  file.pragma('wal_checkpoint(PASSIVE)'); // what came meanwhile, so that little is left for which others wait
  return file.pragma('wal_checkpoint(TRUNCATE)')[0].busy === 0;
}

parentPort.on('message', async (step) => {
  if (step === 'end') {
    file.close();
    parentPort.close();
    return;
  }
  file.pragma('wal_checkpoint(PASSIVE)'); // lets others write meanwhile
  if (step === 'shorten') shorten();
  if (step === 'empty') for (let tries = 0; tries < TRIES && !shorten(); tries++) await pause(250);
  parentPort.postMessage('done');
});
