import { cpSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { detectChange } from '../setup/prepare.mjs';
import { ACCOUNTS, PASSWORD, PEOPLE, SERVICE_KEY } from './accounts';
import { newServer } from './server';

// Installing a server and signing everyone in takes seconds. So it is done once, and each journey starts with a copy.

const FOLDER = join(import.meta.dirname, '../dist/journeys');
const DATA = join(FOLDER, 'data');
const SESSIONS = join(FOLDER, 'sessions.json');

interface Session {
  localId: string;
  refreshToken: string;
}

const install = (data?: string) =>
  newServer(
    join(import.meta.dirname, '../dist/server/main.js'),
    {
      TECH_EMAIL: ACCOUNTS.technician,
      TECH_PASSWORD: PASSWORD,
      ADMIN_EMAIL: ACCOUNTS.manager,
      ADMIN_PASSWORD: PASSWORD,
      SERVICE_KEY,
    },
    data,
  );

export const installedServer = () => install(DATA);

/** Prepares the installation that all journeys copy. Does nothing if it is up to date. */
export default async function prepareInstallation() {
  const done = detectChange('dist/journeys/.made', [
    'dist/server',
    'tests/accounts.ts',
    'tests/installation.ts',
  ]);
  if (!done) return;
  const server = install();
  await server.start();
  const sessions = PEOPLE.map(async (email) => {
    const isThere = Object.values(ACCOUNTS).includes(email);
    return [email, await callAccounts(server.address, isThere ? 'signInWithPassword' : 'signUp', email)];
  });
  const known = Object.fromEntries(await Promise.all(sessions));
  await server.stop();
  rmSync(FOLDER, { recursive: true, force: true });
  cpSync(server.folder, DATA, { recursive: true });
  writeFileSync(SESSIONS, JSON.stringify(known));
  await server.remove();
  done();
}

let sessions: Record<string, Session> | undefined;

/** Returns the stored session of a test user, one of the `PEOPLE`. */
const sessionOf = (email: string) => {
  sessions ??= JSON.parse(readFileSync(SESSIONS, 'utf8')) as Record<string, Session>;
  return sessions[email];
};

export const hasAccount = (email: string) => PEOPLE.includes(email);

export const signUp = (address: string, email: string) => callAccounts(address, 'signUp', email);

async function callAccounts(address: string, call: string, email: string): Promise<Session> {
  const answer = await fetch(`${address}/identitytoolkit.googleapis.com/v1/accounts:${call}`, {
    method: 'POST',
    body: JSON.stringify({ email, password: PASSWORD }),
  });
  if (!answer.ok) throw new Error(`${email}: ${await answer.text()}`);
  return answer.json();
}

/** A new access token for one of the `PEOPLE`. */
export async function tokenOf(address: string, email: string): Promise<string> {
  const answer = await fetch(`${address}/securetoken.googleapis.com/v1/token`, {
    method: 'POST',
    body: new URLSearchParams({
      grant_type: 'refresh_token',
      refresh_token: sessionOf(email)!.refreshToken,
    }),
  });
  return (await answer.json()).id_token;
}

/** The entry in `localStorage` with which a device remembers the sign-in of one of the `PEOPLE`. */
export async function signedInBefore(
  address: string,
  email: string,
): Promise<[key: string, value: string] | undefined> {
  const session = sessionOf(email);
  if (!session) return;
  const user = {
    uid: session.localId,
    email,
    emailVerified: false,
    isAnonymous: false,
    providerData: [],
    stsTokenManager: {
      refreshToken: session.refreshToken,
      accessToken: await tokenOf(address, email),
      expirationTime: Date.now() + 3_600_000,
    },
  };
  return ['firebase:authUser:local:[DEFAULT]', JSON.stringify(user)];
}
