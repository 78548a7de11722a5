import { log } from './log';
import { startServer } from './server';
import { readSettings, StartupError } from './settings';

try {
  const settings = readSettings(process.env);
  const server = await startServer(settings, log);
  console.log(`Lumivar runs at ${server.url}`);
  if (!settings.hosts.api) {
    console.log(
      'Sign in with any phone number of 11 digits; the SMS code appears here. Stop with Ctrl+C.',
    );
  }
  let isStopping = false;
  const stop = () => {
    if (!isStopping) void server.stop().finally(() => process.exit(0));
    isStopping = true;
  };
  process.on('SIGTERM', stop);
  process.on('SIGINT', stop);
} catch (error) {
  console.error(error instanceof StartupError ? error.message : error);
  process.exit(1);
}
