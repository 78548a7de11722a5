import { execFileSync, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { chownSync, existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { freePort, installOnDebian } from './programs.mjs';

const DEBIAN_FOLDER = '/usr/lib/postgresql';
const isRoot = process.getuid?.() === 0;

/**
 * Starts a PostgreSQL server that ends with this process. Returns its URL and `restart`, or
 * undefined if not installed.
 */
export async function startPostgres() {
  const programs = findPrograms() ?? installPrograms();
  if (!programs) return undefined;
  const folder = mkdtempSync(join(tmpdir(), 'lumivar-postgres-'));
  // PostgreSQL refuses to run as root.
  const idOf = (kind) => (isRoot ? Number(execFileSync('id', [kind, 'postgres'])) : undefined);
  const owner = { uid: idOf('-u'), gid: idOf('-g') };
  // Without a password, other users of the machine could run programs as the owner.
  const password = randomUUID();
  const passwordFile = join(folder, 'password');
  writeFileSync(passwordFile, password);
  if (isRoot) {
    for (const path of [folder, passwordFile]) chownSync(path, owner.uid, owner.gid);
  }
  const options = { cwd: folder, stdio: ['ignore', 'ignore', 'inherit'], ...owner };
  const run = (program, ...args) => execFileSync(join(programs, program), args, options);
  const data = join(folder, 'data');
  const port = await freePort();
  run(
    'initdb',
    '-D',
    data,
    '-U',
    'test',
    '--auth=scram-sha-256',
    `--pwfile=${passwordFile}`,
    '-E',
    'UTF8',
    '--locale=C',
  );
  run(
    'pg_ctl',
    '-D',
    data,
    '-w',
    '-l',
    join(folder, 'log'),
    '-o',
    `-p ${port} -k ${folder} -c fsync=off`,
    'start',
  );
  for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit(1));
  process.on('exit', () => {
    run('pg_ctl', '-D', data, '-m', 'immediate', 'stop');
    rmSync(folder, { recursive: true });
  });
  return {
    url: `postgres://test:${password}@localhost:${port}/postgres`,
    restart: () =>
      once(
        spawn(join(programs, 'pg_ctl'), ['-D', data, '-m', 'fast', '-w', 'restart'], options),
        'exit',
      ),
  };
}

function findPrograms() {
  const versions = existsSync(DEBIAN_FOLDER)
    ? readdirSync(DEBIAN_FOLDER).sort((a, b) => b - a)
    : [];
  const folders = [
    ...(process.env.PATH ?? '').split(delimiter),
    ...versions.map((version) => join(DEBIAN_FOLDER, version, 'bin')),
  ];
  return folders.find(
    (folder) => existsSync(join(folder, 'initdb')) && existsSync(join(folder, 'pg_ctl')),
  );
}

function installPrograms() {
  installOnDebian('postgresql', 'PostgreSQL for the tests of the server');
  return findPrograms();
}
