import { readSettings, StartupError } from '../server/settings';
import { copyToPostgres } from './copy_to_postgres';

// Moves a server from its data folder to the PostgreSQL database that DATABASE_URL names. The folder stays as it is.
const { dataFolder, databaseUrl } = readSettings(process.env);
if (!databaseUrl) throw new StartupError('DATABASE_URL must name the database to copy to.');
await copyToPostgres(dataFolder, databaseUrl);
console.log('All is copied. Start the server with the same DATABASE_URL.');
