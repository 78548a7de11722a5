import type { AddressInfo } from 'node:net';
import { createAdaptorServer, type HttpBindings, type ServerType } from '@hono/node-server';
import { createApplication } from './application';
import { startCleanup } from './cleanup';
import { publishFirstPosts } from './content/first_posts';
import { openDatabase } from './database/database';
import { countNewConnection } from './limits/fair_queue';
import { dropSlowReaders, waitForPreviousResponse } from './limits/flood_protection';
import { type Settings, StartupError } from './settings';

export interface RunningServer {
  url: string;
  stop(): Promise<void>;
}

const REQUEST_TIMEOUT_MS = 11 * 60_000; // clients upload a large file for up to ten minutes
// A request on a connection that is just being closed gets no response.
const KEEP_ALIVE_TIMEOUT_MS = 60_000;

/**
 * Connections that wait to be accepted. The operating system delays each further one by a second or
 * more.
 */
const LISTEN_BACKLOG = 4000;

export async function startServer(
  settings: Settings,
  print: (line: string) => void,
): Promise<RunningServer> {
  const server = createAdaptorServer({
    fetch: async (request, env) => {
      await waitForPreviousResponse(env as HttpBindings);
      if (isMalformedUrl(request.url)) return new Response(null, { status: 400 });
      return (await opening).application.fetch(request, env);
    },
    serverOptions: { requestTimeout: REQUEST_TIMEOUT_MS, keepAliveTimeout: KEEP_ALIVE_TIMEOUT_MS },
  });
  server.on('connection', countNewConnection);
  dropSlowReaders(server);
  // Listens first, so that a second server fails before it opens the same database. Requests during
  // a restart only wait a moment.
  await listen(server, settings.port);
  const close = () =>
    new Promise((closed) => {
      server.close(closed);
      if ('closeAllConnections' in server) {
        setTimeout(() => server.closeAllConnections(), 2000).unref();
      }
    });
  const opening = open(settings, print);
  const { database } = await opening.catch(async (error) => {
    await close();
    throw error;
  });
  const stopCleanup = startCleanup(database);
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    async stop() {
      await close();
      await stopCleanup();
      await database.destroy();
    },
  };
}

/**
 * Whether a long URL has invalid percent signs. With thousands of them, each access to a part of it
 * would take long.
 */
function isMalformedUrl(url: string) {
  if (url.length <= 2000) return false;
  try {
    decodeURIComponent(url);
    return false;
  } catch {
    return true;
  }
}

async function open(settings: Settings, print: (line: string) => void) {
  const database = await openDatabase(settings);
  if (!settings.hosts.api) await publishFirstPosts(database);
  return { database, application: createApplication({ settings, database, print }) };
}

const listen = (server: ServerType, port: number) =>
  new Promise<void>((resolve, reject) => {
    server.once('error', (error) => reject(portError(error, port)));
    server.listen({ port, backlog: LISTEN_BACKLOG }, resolve);
  });

function portError(error: NodeJS.ErrnoException, port: number) {
  if (error.code === 'EADDRINUSE') {
    return new StartupError(`Port ${port} is in use. Choose another one: PORT=8081 npm start`);
  }
  if (error.code === 'EACCES') {
    return new StartupError(
      `Port ${port} requires elevated privileges. Choose one above 1023 with PORT.`,
    );
  }
  return error;
}
