import { readSettings, StartupError } from '../../server/settings';
import { copyToPostgres } from './copy_to_postgres';

// Copies the server's data folder to the PostgreSQL database that DATABASE_URL names. The folder is
// left unchanged.
const { dataFolder, databaseUrl } = readSettings(process.env);
if (!databaseUrl) throw new StartupError('DATABASE_URL must name the database to copy to.');
await copyToPostgres(dataFolder, databaseUrl);
console.log('Copied all data. Start the server with the same DATABASE_URL.');
