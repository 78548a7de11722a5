import { existsSync, readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';

/**
 * Requests a user's profile in a loop, in a process of its own, while other clients put load on the
 * server. Responds to each message with the maximum latency since the last one, and the maximum CPU
 * time that the server used during a request: on a busy machine, the rest was spent on other
 * programs.
 */
const [, , url, token, server] = process.argv;
// As behind a reverse proxy.
const headers = { Authorization: `Bearer ${token}`, Connection: 'close' };
const scheduleFile = `/proc/${server}/schedstat`; // Linux only
const serverCpuTime = () =>
  existsSync(scheduleFile)
    ? Number(readFileSync(scheduleFile, 'utf8').split(' ')[0]) / 1e6
    : Number.NaN;

export interface Latency {
  /** Milliseconds. */
  wallClock: number;
  /** Milliseconds of CPU time. */
  server: number;
}

let max: Latency = { wallClock: 0, server: 0 };

process.on('message', () => {
  process.send?.(max);
  max = { wallClock: 0, server: 0 };
});

for (;;) {
  const start = performance.now();
  const cpuTimeAtStart = serverCpuTime();
  await (await fetch(url, { headers })).text();
  max.wallClock = Math.max(max.wallClock, performance.now() - start);
  max.server = Math.max(max.server, serverCpuTime() - cpuTimeAtStart);
  await pause(2);
}
