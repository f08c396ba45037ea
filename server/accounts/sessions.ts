import { createHash, randomBytes } from 'node:crypto';
import { errors, jwtVerify, SignJWT } from 'jose';
import type { Caller, Identify } from '../caller';
import type { Database } from '../database';
import { writeIfPossible } from '../machine-faults';
import { PROJECT } from '../project';
import { Refusal } from '../refusal';
import type { Account, Accounts } from './accounts';

/** The client package renews a token five minutes before its end, so it must live much longer than that. */
export const TOKEN_SECONDS = 3600;
const UNUSED_DAYS = 365;

/** A token that is over by its hour. Its session may go on: then the client renews it. */
export class TokenIsOver extends Refusal {
  constructor() {
    super('UNAUTHENTICATED', 'The token is over.');
  }
}

/**
 * The hour of this server's start, and what has passed since. A machine may start with last night's date, and hear the right one
 * from the network a minute later: by that one all tokens would be over that it has given out, and the pages would not know.
 */
const steadyNow = () => new Date(performance.timeOrigin + performance.now());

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

/** A session that the disk has no room for. It ends with the password that began it, as the stored ones do. */
interface HeldSession extends Session {
  passwordSet: number;
}

const STORE_AGAIN = 30_000;

export type Sessions = ReturnType<typeof openSessions>;

/** One session for each sign-in. It lasts until the password changes or nobody has used it for a year. */
export function openSessions(
  database: Database,
  accounts: Accounts,
  secret: Uint8Array,
  hasRoleRecord: (email: string) => boolean,
) {
  // A machine may start with a date that is years ahead: time has passed only as far as anybody was here.
  const expire = database.prepare(
    'DELETE FROM sessions WHERE used < min(?, (SELECT max(used) FROM sessions)) - ?',
  );
  writeIfPossible(() => expire.run(Date.now(), UNUSED_DAYS * 86_400_000));

  const byId = database.prepare<[string], Session>('SELECT * FROM sessions WHERE id = ?');
  // A machine may also go by a date that is long over, until somebody notices.
  const insert = database.prepare(`
    INSERT INTO sessions (id, uid, signedIn, used)
    SELECT @id, uid, @signedIn, max(@signedIn, coalesce((SELECT max(used) FROM sessions), 0))
    FROM accounts WHERE uid = @uid AND passwordSet = @passwordSet`);
  const use = database.prepare('UPDATE sessions SET used = max(used, ?) WHERE id = ?');

  const held = new Map<string, HeldSession>();

  function store(session: HeldSession): boolean {
    const isStored = writeIfPossible(() => insert.run(session));
    if (isStored) held.delete(session.id);
    else held.set(session.id, session);
    return isStored;
  }
  setInterval(() => [...held.values()].every(store), STORE_AGAIN).unref();

  function find(id: string): { session: Session; account: Account } | undefined {
    const waiting = held.get(id);
    const session = waiting ?? byId.get(id);
    const account = session && accounts.find(session.uid);
    if (!account || (waiting && waiting.passwordSet !== account.passwordSet)) return undefined;
    return { session, account };
  }

  const sign = (account: Account, session: Session) => {
    const seconds = Math.floor(+steadyNow() / 1000);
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

  /** Whether an account has a role now. */
  const isOfStaff = ({ role, email }: Account) => role !== null || hasRoleRecord(email);

  const identify: Identify = async (token) => {
    if (!token) return null;
    const { payload } = await jwtVerify(token, secret, {
      algorithms: ['HS256'],
      issuer: ISSUER,
      audience: PROJECT,
      currentDate: steadyNow(),
    }).catch((error: unknown) => {
      if (error instanceof errors.JWTExpired) throw new TokenIsOver();
      if (error instanceof errors.JOSEError) throw new Refusal('UNAUTHENTICATED', 'The token is not valid.');
      throw error;
    });
    const account = find(String(payload.session))?.account;
    if (!account) throw new Refusal('UNAUTHENTICATED', 'The session has ended.');
    const { role: _, ...claims } = payload;
    return {
      uid: account.uid,
      email: account.email,
      claims: account.role ? { ...claims, role: account.role } : claims,
      get hasRole() {
        return isOfStaff(account);
      },
    };
  };

  return {
    identify,
    isOfStaff,

    async begin(account: Account): Promise<Tokens> {
      const refreshToken = randomBytes(32).toString('base64url');
      const { uid, passwordSet } = account;
      const session = { id: fingerprint(refreshToken), uid, passwordSet, signedIn: Date.now() };
      store(session);
      return { uid, idToken: await sign(account, session), refreshToken };
    },

    async renew(refreshToken: string): Promise<Tokens> {
      const found = find(fingerprint(refreshToken));
      if (!found) throw new Refusal('INVALID_ARGUMENT', 'TOKEN_EXPIRED');
      const { session, account } = found;
      writeIfPossible(() => use.run(Date.now(), session.id));
      return { uid: account.uid, idToken: await sign(account, session), refreshToken };
    },
  };
}

/** When this caller last typed a password, in epoch milliseconds. */
export const signedInAt = (caller: Caller) => Number(caller.claims.auth_time) * 1000;

const fingerprint = (refreshToken: string) => createHash('sha256').update(refreshToken).digest('base64url');
