import { createHash, randomBytes } from 'node:crypto';
import { errors, jwtVerify, SignJWT } from 'jose';
import type { Caller, Identify } from '../caller';
import type { Database } from '../database';
import { isFaultOfMachine } from '../machine-faults';
import { PROJECT } from '../project';
import { Refusal } from '../refusal';
import type { Account, Accounts } from './accounts';

/** The client package renews a token five minutes before its end, so it must live much longer than that. */
export const TOKEN_SECONDS = 3600;
const UNUSED_DAYS = 365;

const ISSUER = `https://securetoken.google.com/${PROJECT}`;

/** What a client keeps of its sign-in. */
export interface Tokens {
  uid: string;
  idToken: string;
  refreshToken: string;
}

interface Session {
  /** The fingerprint of the refresh token, which itself is not stored. */
  id: string;
  uid: string;
  signedIn: number;
}

export type Sessions = ReturnType<typeof openSessions>;

/** One session for each sign-in. It lasts until the password changes or nobody has used it for a year. */
export function openSessions(
  database: Database,
  accounts: Accounts,
  secret: Uint8Array,
  hasRoleRecord: (email: string) => boolean,
) {
  database.prepare('DELETE FROM sessions WHERE used < ?').run(Date.now() - UNUSED_DAYS * 86_400_000);

  const byId = database.prepare<[string], Session>('SELECT * FROM sessions WHERE id = ?');
  const insert = database.prepare('INSERT INTO sessions VALUES (@id, @uid, @signedIn, @signedIn)');
  const use = database.prepare('UPDATE sessions SET used = ? WHERE id = ?');

  const sign = (account: Account, session: Session) => {
    const seconds = Math.floor(Date.now() / 1000);
    return new SignJWT({
      user_id: account.uid,
      auth_time: Math.floor(session.signedIn / 1000),
      email: account.email,
      email_verified: false,
      firebase: { identities: { email: [account.email] }, sign_in_provider: 'password' },
      session: session.id,
      ...(account.role ? { role: account.role } : {}),
    })
      .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
      .setIssuer(ISSUER)
      .setAudience(PROJECT)
      .setSubject(account.uid)
      .setIssuedAt(seconds)
      .setExpirationTime(seconds + TOKEN_SECONDS)
      .sign(secret);
  };

  const identify: Identify = async (token) => {
    if (!token) return null;
    const { payload } = await jwtVerify(token, secret, {
      algorithms: ['HS256'],
      issuer: ISSUER,
      audience: PROJECT,
    }).catch((error: unknown) => {
      if (error instanceof errors.JOSEError) throw new Refusal('UNAUTHENTICATED', 'The token is not valid.');
      throw error;
    });
    const session = byId.get(String(payload.session));
    const account = session && accounts.find(session.uid);
    if (!account) throw new Refusal('UNAUTHENTICATED', 'The session has ended.');
    const { role: _, ...claims } = payload;
    return {
      uid: account.uid,
      email: account.email,
      claims: account.role ? { ...claims, role: account.role } : claims,
      get hasRole() {
        return account.role !== null || hasRoleRecord(account.email);
      },
    };
  };

  function noteUse(session: string) {
    try {
      use.run(Date.now(), session);
    } catch (error) {
      // Whoever is signed in stays so on a full disk, and can go on reading.
      if (!isFaultOfMachine(error)) throw error;
    }
  }

  return {
    identify,

    async begin(account: Account): Promise<Tokens> {
      const refreshToken = randomBytes(32).toString('base64url');
      const session = { id: fingerprint(refreshToken), uid: account.uid, signedIn: Date.now() };
      insert.run(session);
      return { uid: account.uid, idToken: await sign(account, session), refreshToken };
    },

    async renew(refreshToken: string): Promise<Tokens> {
      const session = byId.get(fingerprint(refreshToken));
      const account = session && accounts.find(session.uid);
      if (!account) throw new Refusal('INVALID_ARGUMENT', 'TOKEN_EXPIRED');
      noteUse(session.id);
      return { uid: account.uid, idToken: await sign(account, session), refreshToken };
    },
  };
}

/** When this caller last typed a password, in epoch milliseconds. */
export const signedInAt = (caller: Caller) => Number(caller.claims.auth_time) * 1000;

const fingerprint = (refreshToken: string) => createHash('sha256').update(refreshToken).digest('base64url');
