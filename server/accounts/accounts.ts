/*
 * Stores accounts in the database and checks their passwords, through statements prepared once and
 * shared by the returned methods. Addresses are put in lower case both when stored and when looked
 * up, so one address cannot have two accounts that differ only in case. Hashing is awaited, and
 * other calls can change the table meanwhile, so create and signIn look at it again afterwards.
 * Broken rules throw a Refusal with the code for the client.
 */
import { randomBytes } from 'node:crypto';
import type { Database } from '../database';
import { writeIfPossible } from '../machine-faults';
import { Refusal } from '../refusal';
import { hashPassword, isEmail, MIN_PASSWORD_LENGTH, verifyPassword } from './passwords';

export interface Account {
  uid: string;
  /** The e-mail address, always in lower case. */
  email: string;
  name: string | null;
  photo: string | null;
  /** The role in the account's tokens. It takes precedence over the role record. */
  role: string | null;
  /** In epoch ms, like all times here. */
  created: number;
  /**
   * Set at creation and after a right password. It can lag behind when the database cannot be
   * written.
   */
  lastLogin: number;
  passwordSet: number;
}

/**
 * The methods hand out whole rows, typed as Account, so the hash is still in the object. Pick
 * single fields for an answer, as describe() in calls.ts does.
 */
interface Row extends Account {
  password: string;
}

export type Accounts = ReturnType<typeof openAccounts>;

export function openAccounts(database: Database) {
  const byUid = database.prepare<[string], Row>('SELECT * FROM accounts WHERE uid = ?');
  const byEmail = database.prepare<[string], Row>('SELECT * FROM accounts WHERE email = ?');
  const insert = database.prepare(`
    INSERT INTO accounts (uid, email, password, created, lastLogin, passwordSet)
    VALUES (@uid, @email, @password, @now, @now, @now) ON CONFLICT (email) DO NOTHING`);
  const newPassword = database.prepare('UPDATE accounts SET password = ?, passwordSet = ? WHERE uid = ?');
  const newProfile = database.prepare('UPDATE accounts SET name = ?, photo = ? WHERE uid = ?');
  const newRole = database.prepare('UPDATE accounts SET role = ? WHERE uid = ?');
  const loggedIn = database.prepare('UPDATE accounts SET lastLogin = ? WHERE uid = ?');
  const remove = database.prepare('DELETE FROM accounts WHERE uid = ?');

  return {
    find: (uid: string): Account | undefined => byUid.get(uid),
    findByEmail: (email: string): Account | undefined => byEmail.get(email.toLowerCase()),

    async create(emailAsTyped: string, password: string): Promise<Account> {
      const email = emailAsTyped.trim().toLowerCase();
      if (!isEmail(email)) throw new Refusal('INVALID_ARGUMENT', 'INVALID_EMAIL');
      mustBeStrong(password);
      // Saves the slow hash for a taken address. The insert decides in the end: if another sign-up
      // took the address during hashing, it changes no row.
      if (byEmail.get(email)) throw new Refusal('INVALID_ARGUMENT', 'EMAIL_EXISTS');
      const uid = randomBytes(21).toString('base64url');
      const { changes } = insert.run({ uid, email, password: await hashPassword(password), now: Date.now() });
      if (changes === 0) throw new Refusal('INVALID_ARGUMENT', 'EMAIL_EXISTS');
      return byUid.get(uid)!;
    },

    /** Returns undefined if the password is wrong or there is no such account. */
    async signIn(email: string, password: string): Promise<Account | undefined> {
      const account = byEmail.get(email.trim().toLowerCase());
      // Without an account the second argument is undefined, and a dummy hash is checked instead,
      // so this takes just as long.
      const right = await verifyPassword(password, account?.password);
      // The password may have been changed during the check.
      if (!right || byUid.get(account?.uid ?? '')?.password !== account?.password) return undefined;
      // A full disk must not stop users from signing in, so a failed write is accepted here.
      writeIfPossible(() => loggedIn.run(Date.now(), account!.uid));
      return byUid.get(account!.uid);
    },

    async setPassword(uid: string, password: string): Promise<void> {
      mustBeStrong(password);
      // The time is read after hashing, so it is when the password is stored.
      newPassword.run(await hashPassword(password), Date.now(), uid);
    },

    setProfile: (uid: string, name: string | null, photo: string | null) =>
      void newProfile.run(name, photo, uid),
    setRole: (uid: string, role: string | null) => void newRole.run(role, uid),
    delete: (uid: string) => void remove.run(uid),
  };
}

function mustBeStrong(password: string) {
  if (password.length >= MIN_PASSWORD_LENGTH) return;
  const reason = `Password should be at least ${MIN_PASSWORD_LENGTH} characters`;
  throw new Refusal('INVALID_ARGUMENT', `WEAK_PASSWORD : ${reason}`);
}
