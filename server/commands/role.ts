import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { openAccounts } from '../accounts/accounts';
import { CannotStart, endWithReason } from '../cannot-start';
import { openDatabase } from '../database';
import { openDocuments } from '../documents/store';
import { reserveFolder } from '../installation';
import { changeRole } from '../role-records';
import { documentGuard } from '../rules/guard';
import { existingData } from './existing-data';

// `npm run role -- someone@example.com superadmin`: changes a user's role, in case nobody is left who can do this in
// the application. The server must not be running: open pages would not learn of the change.

process.on('uncaughtException', endWithReason);

const ROLES = ['utente', 'admin', 'superadmin', 'lettore', 'receptionist', 'manutentore'];

const [, , , email, role = ''] = process.argv;
if (!email) throw new CannotStart('Whose role? npm run role -- someone@example.com superadmin');
if (!ROLES.includes(role)) throw new CannotStart(`Which role? There are ${ROLES.join(', ')}.`);

const projectFile = (name: string) => readFileSync(join(import.meta.dirname, '../..', name), 'utf8');

const { folder, databaseFile } = existingData();
reserveFolder(folder);
const database = openDatabase(databaseFile);
const accounts = openAccounts(database);
const account = accounts.findByEmail(email);
if (!account) throw new CannotStart(`There is no account ${email}.`);
const documents = openDocuments({
  database,
  indexes: JSON.parse(projectFile('firestore.indexes.json')),
  guard: documentGuard(projectFile('firestore.rules')),
});
await changeRole(documents, account.email, account.uid, role);
// Remove the role from the account itself: it would take precedence over the role record.
accounts.setRole(account.uid, null);
database.close();
console.log(`${account.email} is ${role}. Start the server again.`);
