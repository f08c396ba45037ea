import { join } from 'node:path';
import { openAccounts } from './accounts/accounts';
import { accountCalls } from './accounts/calls';
import { openSessions } from './accounts/sessions';
import { endWithReason } from './cannot-start';
import { DATABASE_FILE, openDatabase } from './database';
import { health, projectConfiguration, publicSettings } from './deployment';
import { ensureFirstAccount } from './first-accounts';
import { callableFunctions } from './functions/functions';
import { openInstallation, takeFolder } from './installation';
import { listen } from './listen';
import { pages } from './pages';
import { readSettings } from './settings';

// The server that stands in for the cloud project: what it consists of, and which address goes to which part.

let started = false;
process.on('uncaughtException', (error) => {
  // Once it runs, a fault in one answer is no reason to take the server away from everybody else.
  if (started) console.error(error);
  else endWithReason(error);
});

const settings = readSettings(process.env);
takeFolder(settings.dataFolder);
const database = openDatabase(join(settings.dataFolder, DATABASE_FILE));
const installation = openInstallation(database);

const accounts = openAccounts(database);
const sessions = openSessions(database, accounts, installation.secret());
const technician = await ensureFirstAccount('tech', settings.technician, installation, accounts);
await ensureFirstAccount('superadmin', settings.superadmin, installation, accounts);

const signIn = accountCalls(accounts, sessions, async () => {});

const server = await listen(settings, [
  ['/identitytoolkit.googleapis.com/', signIn],
  ['/securetoken.googleapis.com/', signIn],
  ['/functions/', callableFunctions({}, sessions.identify)],
  ['/__/firebase/init.json', projectConfiguration],
  ['/deployment.json', publicSettings(settings, technician)],
  ['/health', health],
  ['/', pages(join(import.meta.dirname, '../app'))],
]);
started = true;
console.log(`Ready: ${server.address}`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, async () => {
    await server.stop();
    database.close();
    process.exit();
  });
}
