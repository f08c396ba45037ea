import { createInterface } from 'node:readline/promises';
import { Writable } from 'node:stream';
import { openAccounts } from '../accounts/accounts';
import { inventPassword } from '../accounts/passwords';
import { CannotStart, endWithReason } from '../cannot-start';
import { openDatabase } from '../database';
import { existingData } from './existing-data';

// `npm run password -- someone@example.com`: sets a new password and ends all sessions of the account.

process.on('uncaughtException', endWithReason);

const email = process.argv[3] ?? '';
if (!email.includes('@')) throw new CannotStart('Whose password? npm run password -- someone@example.com');

const database = openDatabase(existingData().databaseFile);
const accounts = openAccounts(database);
const account = accounts.findByEmail(email);
if (!account) throw new CannotStart(`There is no account ${email}.`);

const typed = process.stdin.isTTY
  ? await askSecretly(`New password for ${email} (empty: make one up): `)
  : '';
const password = typed || inventPassword();
await accounts.setPassword(account.uid, password).catch((error: Error) => {
  throw new CannotStart(error.message.replace(/^.* : /, ''));
});
database.close();
console.log(typed ? 'The new password is set.' : `The new password of ${email} is ${password}`);

async function askSecretly(question: string): Promise<string> {
  process.stdout.write(question);
  const silence = new Writable({ write: (_piece, _encoding, done) => done() });
  const reader = createInterface({ input: process.stdin, output: silence, terminal: true });
  reader.once('SIGINT', () => process.exit(130));
  const answer = await reader.question('');
  reader.close();
  process.stdout.write('\n');
  return answer.trim();
}
