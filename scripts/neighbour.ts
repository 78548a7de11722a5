import { setTimeout as pause } from 'node:timers/promises';

/**
 * Somebody who reads their profile again and again while others keep the server busy, in a process of their own.
 * Asked for it, they tell how long they had to wait at most since they were asked last.
 */
const [, , address, token] = process.argv;
const headers = { Authorization: `Bearer ${token}` };
let longest = 0;

process.on('message', () => {
  process.send?.(longest);
  longest = 0;
});

for (;;) {
  const start = performance.now();
  await (await fetch(address, { headers })).text();
  longest = Math.max(longest, performance.now() - start);
  await pause(2);
}
