import { Authentication } from './accounts/authentication';
import { PasswordCheck } from './accounts/passwords';
import { Sessions } from './accounts/sessions';
import { SmsCodes } from './accounts/sms_codes';
import { TrustedDevices } from './accounts/trusted_devices';
import { Users } from './accounts/users';
import type { Database } from './database/database';
import { RateLimiter } from './limits/rate_limiter';
import type { Settings } from './settings';

/** What the server is started with. */
export interface ServerContext {
  settings: Settings;
  database: Database;
  /** Prints a line for the operator, such as an SMS code. */
  print: (line: string) => void;
}

/** The services that the routes of the back end share. */
export interface Services extends ServerContext {
  users: Users;
  sessions: Sessions;
  smsCodes: SmsCodes;
  passwords: PasswordCheck;
  devices: TrustedDevices;
  auth: Authentication;
  rateLimiter: RateLimiter;
}

export function createServices(context: ServerContext): Services {
  const { settings, database, print } = context;
  const sessions = new Sessions(database);
  const rateLimiter = new RateLimiter(database);
  const auth = new Authentication(sessions, settings.behindProxy);
  return {
    ...context,
    sessions,
    users: new Users(database),
    smsCodes: new SmsCodes(database, rateLimiter, print),
    passwords: new PasswordCheck(rateLimiter),
    devices: new TrustedDevices(database, auth),
    rateLimiter,
    auth,
  };
}
