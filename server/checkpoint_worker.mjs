import { parentPort, workerData } from 'node:worker_threads';
import Sqlite from 'better-sqlite3';

const file = new Sqlite(workerData);

parentPort.on('message', (step) => {
  if (step === 'end') {
    file.close();
    parentPort.close();
    return;
  }
  file.pragma('wal_checkpoint(PASSIVE)'); // lets others write meanwhile
  if (step === 'empty') file.pragma('wal_checkpoint(TRUNCATE)');
  parentPort.postMessage('done');
});
