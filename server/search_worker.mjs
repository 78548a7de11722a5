import { parentPort, workerData } from 'node:worker_threads';
import Sqlite from 'better-sqlite3';

const file = new Sqlite(workerData, { readonly: true });

parentPort.on('message', ({ sql, parameters }) => {
  parentPort.postMessage(file.prepare(sql).all(parameters));
});
