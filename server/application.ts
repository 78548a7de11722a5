import { type Handler, Hono } from 'hono';
import { avatarFiles } from './backend/avatars';
import { backend, backendParts } from './backend/backend';
import { carouselFiles } from './backend/carousel';
import { productPage } from './backend/shop';
import { consultant } from './consultant';
import { contentFiles } from './content/content';
import type { Database } from './database';
import { forwardBelow, forwardFiles, forwardTo } from './forward';
import type { Settings } from './settings';
import { staticFiles } from './static_files';

export interface Surroundings {
  settings: Settings;
  database: Database;
  /** Shows a line to the person who runs the server: SMS codes and the like. */
  print: (line: string) => void;
}

export function createApplication(surroundings: Surroundings) {
  const { settings } = surroundings;
  const { hosts } = settings;
  const application = new Hono();
  const parts = backendParts(surroundings);
  const ownBackend = backend(parts);

  if (hosts.api) {
    application.all('/api/*', forwardTo(hosts.api));
    application.all('/security/*', forwardTo(hosts.api));
    application.put('/upload/*', forwardBelow(hosts.api)); // where large files of posts go
  } else {
    application.route('/api', ownBackend);
    application.route('/files', avatarFiles(parts.database));
    if (!hosts.asset) application.route('/files', carouselFiles());
    application.route('/files', contentFiles(parts));
    application.route('/', productPage());
  }
  const communityHost = hosts.community ?? hosts.api;
  if (communityHost) application.all('/community/*', forwardBelow(communityHost));
  else application.route('/community/api', ownBackend);

  application.all('/notify/*', hosts.notification ? forwardBelow(hosts.notification) : notSetUp);
  application.all('/files/*', hosts.asset ? forwardFiles(hosts.asset) : notSetUp);
  application.all('/feedback/*', hosts.feedback ? forwardBelow(hosts.feedback) : notSetUp);
  application.all('/update/*', hosts.update ? forwardBelow(hosts.update) : noNews);

  const profileOf = async (authorization: string) =>
    application.request('/api/user/profile', { headers: { Authorization: authorization } });
  application.route('/ai', consultant(settings.chat, profileOf));

  application.route('/', staticFiles(settings));
  return application;
}

const notSetUp: Handler = (c) => c.json({ code: 404, msg: '此服务尚未设置' }, 404);
const noNews: Handler = (c) => c.body(null, 204);
