import { EventEmitter } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { setImmediate as nextRound } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { KeyedSemaphore } from './concurrency_limit';
import { FairQueue } from './fair_queue';
import { createBodyQueue } from './large_bodies';

async function settle() {
  for (let round = 0; round < 30; round++) await nextRound();
}

test('runs a limited number of tasks at a time, one client after the other, and goes on after one that failed', async () => {
  const queue = new FairQueue(2);
  const started = [] as string[];
  const end = new Map<string, (error?: Error) => void>();
  const run = (name: string) =>
    queue.run(name[0], () => {
      started.push(name);
      return new Promise<void>((resolve, reject) =>
        end.set(name, (error) => (error ? reject(error) : resolve())),
      );
    });
  const results = ['a1', 'a2', 'a3', 'a4', 'b1', 'b2'].map((name) =>
    run(name).then(() => name, String),
  );
  await settle();
  expect([started, queue.pendingCount('a'), queue.pendingCount('b')]).toEqual([['a1', 'a2'], 2, 2]);
  end.get('a2')!(new Error('failed'));
  for (const [next, ending] of [
    ['a3', 'a1'],
    ['b1', 'a3'],
    ['a4', 'b1'],
    ['b2', 'a4'],
  ]) {
    await settle();
    expect(started.at(-1)).toBe(next);
    end.get(ending)!();
  }
  end.get('b2')!();
  expect(await Promise.all(results)).toEqual(['a1', 'Error: failed', 'a3', 'a4', 'b1', 'b2']);
  await settle();
  expect(queue.isIdle).toBe(true);
});

test('releases a slot once, however often it is asked to, and never waits for another key', async () => {
  const semaphore = new KeyedSemaphore(1);
  const acquired: string[] = [];
  const acquire = async (name: string) => {
    const release = await semaphore.acquire(name[0]);
    acquired.push(name);
    return release;
  };
  const [first] = [acquire('a1'), acquire('a2'), acquire('a3'), acquire('b1')];
  await settle();
  expect(acquired).toEqual(['a1', 'b1']);
  const release = await first;
  release();
  release();
  await settle();
  expect(acquired).toEqual(['a1', 'b1', 'a2']);
});

test('times out only uploads that are being received, not those that wait for their turn', async () => {
  const queueBody = createBodyQueue();
  const finish: (() => void)[] = [];
  const uploads = Array.from({ length: 6 }, () => {
    const socket = {
      timeout: 0,
      setTimeout(ms: number) {
        socket.timeout = ms;
      },
    };
    return Object.assign(new EventEmitter(), { socket }) as unknown as IncomingMessage;
  });
  const timeouts = () => uploads.map(({ socket }) => socket.timeout! / 1000);
  const receive = () => new Promise<void>((resolve) => finish.push(resolve));
  for (const upload of uploads) void queueBody(upload, 'anna', receive);
  await settle();
  expect(timeouts()).toEqual([60, 60, 60, 60, 0, 0]);
  uploads[0].socket.setTimeout(5000); // of the response, while the connection is kept alive
  for (const upload of uploads.slice(0, 2)) upload.emit('close');
  finish[0]();
  await settle();
  expect(timeouts()).toEqual([5, 0, 60, 60, 60, 0]);
});
