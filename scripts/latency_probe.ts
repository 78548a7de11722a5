import { existsSync, readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';

/**
 * Somebody who reads their profile again and again while others keep the server busy, in a process of their own. Asked
 * for it, they tell how long they had to wait at most since they were asked last, and how long the server worked
 * meanwhile: on a busy machine the rest was spent on other programs.
 */
const [, , address, token, server] = process.argv;
const headers = { Authorization: `Bearer ${token}`, Connection: 'close' }; // as a server in front opens a new one each time
const schedule = `/proc/${server}/schedstat`; // only Linux tells
const worked = () => (existsSync(schedule) ? Number(readFileSync(schedule, 'utf8').split(' ')[0]) / 1e6 : Number.NaN);
let longest = [0, 0];

process.on('message', () => {
  process.send?.(longest);
  longest = [0, 0];
});

for (;;) {
  const start = [performance.now(), worked()];
  await (await fetch(address, { headers })).text();
  const waited = [performance.now() - start[0], worked() - start[1]];
  longest = longest.map((most, index) => Math.max(most, waited[index]));
  await pause(2);
}
