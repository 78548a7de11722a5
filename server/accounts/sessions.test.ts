import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { type Database, openDatabase } from '../database/database';
import { deriveTokens, Sessions } from './sessions';
import { type User, Users } from './users';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

let now: number;
let user: User;
let sessions: Sessions;
let database: Database;

beforeEach(async () => {
  now = 0;
  database = await openDatabase({ dataFolder: mkdtempSync(join(tmpdir(), 'lumivar-')) });
  user = await new Users(database).create('13800138000');
  sessions = new Sessions(database, () => now);
});

test('accepts the access token only, not other texts that begin like it, and none of a deleted account', async () => {
  const { access_token, refresh_token } = await sessions.create(user);
  expect((await sessions.authenticate(access_token)).user.id).toBe(user.id);
  const [name] = access_token.split('.');
  for (const forged of [refresh_token, name, `${name}.`, `${access_token}x`]) {
    await expect(sessions.authenticate(forged)).rejects.toMatchObject({ code: 4002 });
  }
  await database.updateTable('users').set({ phone: null }).execute(); // the first step of a deletion
  await expect(sessions.authenticate(access_token)).rejects.toMatchObject({ code: 4001 });
});

test('expires access tokens after two hours, and sessions thirty days after the last refresh', async () => {
  const first = await sessions.create(user);
  const otherDevice = await sessions.create(user);
  now = 2 * HOUR;
  await expect(sessions.authenticate(first.access_token)).rejects.toMatchObject({ code: 4002 });
  now = 30 * DAY - 1;
  const second = await sessions.refresh(first.refresh_token);
  expect((await sessions.authenticate(second.access_token)).user.id).toBe(user.id);
  expect((await sessions.refresh(otherDevice.refresh_token)).userId).toBe(user.id);
  now += 30 * DAY;
  await expect(sessions.refresh(second.refresh_token)).rejects.toMatchObject({ code: 4003 });
});

test('ends a replaced session after five minutes, even if an attacker is refreshing its tokens', async () => {
  const copied = await sessions.create(user);
  const { sessionId } = await sessions.authenticate(copied.access_token);
  const [fresh, refreshed] = await Promise.all([
    sessions.replace(user, sessionId),
    sessions.refresh(copied.refresh_token).catch(() => copied),
  ]);
  now += 5 * 60_000;
  for (const { access_token, refresh_token } of [copied, refreshed]) {
    await expect(sessions.authenticate(access_token)).rejects.toMatchObject({ code: 4001 });
    await expect(sessions.refresh(refresh_token)).rejects.toMatchObject({ code: 4003 });
  }
  expect((await sessions.authenticate(fresh.access_token)).user.id).toBe(user.id);
});

test('accepts the access token of a replaced session for five minutes, even if it was about to expire and another tab refreshes it', async () => {
  const { access_token, refresh_token } = await sessions.create(user);
  now = 2 * HOUR - 1;
  const { sessionId } = await sessions.authenticate(access_token);
  await sessions.replace(user, sessionId);
  now += 5 * 60_000 - 1;
  await expect(sessions.refresh(refresh_token)).rejects.toMatchObject({ code: 409 });
  expect((await sessions.authenticate(access_token)).sessionId).toBe(sessionId);
});

test('ends the oldest session of a user with more than a thousand, so that signing in never fills the disk', async () => {
  const first = await sessions.create(user);
  const second = await sessions.create(user);
  now++;
  const { refresh_token } = await sessions.refresh(first.refresh_token);
  for (let i = 0; i < 999; i++) await sessions.create(user);
  await expect(sessions.refresh(second.refresh_token)).rejects.toMatchObject({ code: 4003 });
  expect((await sessions.refresh(refresh_token)).userId).toBe(user.id);
});

test('keeps the tokens secret from a reader of the database who knows how they are made', async () => {
  const isDerivable = async ({ access_token }: { access_token: string }) => {
    const row = await database.selectFrom('sessions').selectAll().executeTakeFirstOrThrow();
    const values = Object.values(row).map(String);
    const derived = values.flatMap((known) =>
      values.map((seed) => deriveTokens(known, seed).access_token),
    );
    return [...values, ...derived].includes(access_token);
  };
  const first = await sessions.create(user);
  expect(await isDerivable(first)).toBe(false);
  expect(await isDerivable(await sessions.refresh(first.refresh_token))).toBe(false);
});
