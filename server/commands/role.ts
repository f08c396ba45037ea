import { openAccounts } from '../accounts/accounts';
import { CannotStart, endWithReason } from '../cannot-start';
import { openDatabase } from '../database';
import { existingData } from './existing-data';

// `npm run role -- someone@example.com admin`: ties a role to the account itself. The access rules then go by it,
// whatever the user's record says; without a role, the record counts again.

process.on('uncaughtException', endWithReason);

const ROLES = ['utente', 'admin', 'superadmin', 'lettore', 'receptionist', 'manutentore', 'tech'];

const [, , , email, role] = process.argv;
if (!email) throw new CannotStart('Whose role? npm run role -- someone@example.com admin');
if (role && !ROLES.includes(role)) throw new CannotStart(`The roles are ${ROLES.join(', ')}.`);

const database = openDatabase(existingData().databaseFile);
const accounts = openAccounts(database);
const account = accounts.findByEmail(email);
if (!account) throw new CannotStart(`There is no account ${email}.`);
accounts.setRole(account.uid, role ?? null);
database.close();
console.log(role ? `${email} is ${role}.` : `${email} has the role of its record.`);
