import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { crc32 } from 'node:zlib';
import pg from 'pg';
import sharp from 'sharp';
import { openDatabase } from '../database/database';
import { startServer } from '../server';
import type { Settings } from '../settings';
import { rejectUnsoundQueries } from './test_query_checks';

rejectUnsoundQueries();

/** Matches a time in a response. */
export const ISO_TIME = /^\d{4}-\d\d-\d\dT[\d:.]{12}Z$/;

/** Opens an empty SQLite database without a server. */
export const openTestDatabase = () =>
  openDatabase({ dataFolder: mkdtempSync(join(tmpdir(), 'lumivar-')) });

/** Creates a database on the server that a PostgreSQL URL names. */
export async function createPostgresDatabase(url?: string): Promise<string | undefined> {
  if (!url) return undefined;
  const name = `test_${randomUUID().replaceAll('-', '')}`;
  const client = new pg.Client({ connectionString: url });
  await client.connect();
  await client.query(`CREATE DATABASE ${name}`);
  await client.end();
  return url.replace(/[^/]*$/, name);
}

/** Starts a server with an empty data folder, and returns helpers that act as its client. */
export async function startTestBackend(settings: Partial<Settings> = {}) {
  const dataFolder = mkdtempSync(join(tmpdir(), 'lumivar-'));
  const output: string[] = [];
  const databaseUrl = await createPostgresDatabase(process.env.TEST_POSTGRES);
  const server = await startServer(
    { port: 0, dataFolder, databaseUrl, webFolder: 'none', hosts: {}, ...settings },
    (line) => output.push(line),
  );

  /** Sends a request. `client` is the address that a reverse proxy would report. */
  async function request(
    method: string,
    path: string,
    body?: unknown,
    token?: string,
    client = '192.0.2.1',
  ) {
    const isForm = body instanceof FormData;
    const response = await fetch(`${server.url}/api${path}`, {
      method,
      headers: {
        ...(!isForm && { 'Content-Type': 'application/json' }),
        'X-Forwarded-For': `203.0.113.9, ${client}`,
        ...(token && { Authorization: `Bearer ${token}` }),
      },
      body: isForm || typeof body === 'string' ? body : JSON.stringify(body),
    });
    return response.json();
  }

  const codeFor = (phone: string) =>
    output.findLast((line) => line.includes(phone))?.slice(-6) ?? '';

  return {
    url: server.url,
    dataFolder,
    databaseUrl,
    output,
    request,
    /** Returns the last SMS code sent to a phone number. */
    codeFor,
    async signIn(phone: string) {
      await request('POST', '/user/login', { login_type: 'sms-code', phone });
      return (
        await request('POST', '/user/login', {
          login_type: 'sms-code',
          phone,
          code: codeFor(phone),
        })
      ).data;
    },
    async stop() {
      await server.stop();
      rmSync(dataFolder, { recursive: true });
    },
  };
}

export type TestBackend = Awaited<ReturnType<typeof startTestBackend>>;

/** Creates a small PNG whose header claims another size: drawing a large one takes seconds. */
export async function pngClaimingSize(width: number, height: number): Promise<Buffer> {
  const png = await sharp({ create: { width: 1, height: 1, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  png.writeUInt32BE(width, 16);
  png.writeUInt32BE(height, 20);
  png.writeUInt32BE(crc32(png.subarray(12, 29)), 29);
  return png;
}
