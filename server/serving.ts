import type { AddressInfo } from 'node:net';
import { createAdaptorServer } from '@hono/node-server';
import { createApplication } from './application';
import { publishFirstPosts } from './content/first_posts';
import { openDatabase } from './database';
import { clearLeftovers } from './leftovers';
import { type Settings, StartProblem } from './settings';

export interface RunningServer {
  url: string;
  stop(): Promise<void>;
}

const LONGEST_REQUEST = 11 * 60_000; // clients send a large file for up to ten minutes

export async function startServer(settings: Settings, print: (line: string) => void): Promise<RunningServer> {
  const database = await openDatabase(settings);
  if (!settings.hosts.api) await publishFirstPosts(database);
  const server = createAdaptorServer({
    fetch: createApplication({ settings, database, print }).fetch,
    serverOptions: { requestTimeout: LONGEST_REQUEST },
  });
  try {
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(settings.port, resolve);
    });
  } catch (error) {
    await database.destroy();
    throw portProblem(error as NodeJS.ErrnoException, settings.port);
  }
  const { port } = server.address() as AddressInfo;
  const stopClearing = clearLeftovers(database);
  return {
    url: `http://localhost:${port}`,
    async stop() {
      await new Promise((closed) => {
        server.close(closed);
        if ('closeAllConnections' in server) setTimeout(() => server.closeAllConnections(), 2000).unref();
      });
      await stopClearing();
      await database.destroy();
    },
  };
}

function portProblem(error: NodeJS.ErrnoException, port: number) {
  if (error.code === 'EADDRINUSE')
    return new StartProblem(`Port ${port} is in use. Choose another one: PORT=8081 npm start`);
  if (error.code === 'EACCES')
    return new StartProblem(`Port ${port} needs more rights. Choose one above 1023 with PORT.`);
  return error;
}
