import { createHash, randomBytes } from 'node:crypto';
import { errors, jwtVerify, SignJWT } from 'jose';
import type { Caller, Identify } from '../caller';
import type { Database } from '../database';
import { writeIfPossible } from '../machine-faults';
import { PROJECT } from '../project';
import { Refusal } from '../refusal';
import type { Account, Accounts } from './accounts';

/**
 * Lifetime of a token, in s. The client package renews a token five minutes before its end, so the lifetime must be
 * much longer.
 */
export const TOKEN_SECONDS = 3600;
const UNUSED_DAYS = 365;

/** The token has expired. If its session is still valid, the client renews the token. */
export class TokenIsOver extends Refusal {
  constructor() {
    super('UNAUTHENTICATED', 'The token is over.');
  }
}

/**
 * The date when the server started, plus the time since then. Correcting the machine's clock does not change it:
 * otherwise, all tokens could expire at once.
 */
const monotonicNow = () => new Date(performance.timeOrigin + performance.now());

const ISSUER = `https://securetoken.google.com/${PROJECT}`;

/** The account's ID and the tokens that a client gets at sign-in. */
export interface Tokens {
  uid: string;
  idToken: string;
  refreshToken: string;
}

interface Session {
  /** Hash of the refresh token, which itself is not stored. */
  id: string;
  uid: string;
  signedIn: number;
}

/**
 * A session that is kept in memory, since the disk is full. Like a stored session, it ends when the password changes.
 */
interface HeldSession extends Session {
  passwordSet: number;
}

const STORE_RETRY_INTERVAL = 30_000;

export type Sessions = ReturnType<typeof openSessions>;

/**
 * Each sign-in begins a session. A session ends when the password changes or the account is deleted. If nobody uses it
 * for a year, the next start of the server deletes it.
 */
export function openSessions(
  database: Database,
  accounts: Accounts,
  secret: Uint8Array,
  hasRoleRecord: (email: string) => boolean,
) {
  // Also compare with the latest use of any session. Otherwise, all sessions would expire if the server's date is years
  // ahead by mistake.
  const expire = database.prepare(
    'DELETE FROM sessions WHERE used < min(?, (SELECT max(used) FROM sessions)) - ?',
  );
  writeIfPossible(() => expire.run(Date.now(), UNUSED_DAYS * 86_400_000));

  const byId = database.prepare<[string], Session>('SELECT * FROM sessions WHERE id = ?');
  // A new session never seems older than the existing ones, even if the server's date is years behind.
  const insert = database.prepare(`
    INSERT INTO sessions (id, uid, signedIn, used)
    SELECT @id, uid, @signedIn, max(@signedIn, coalesce((SELECT max(used) FROM sessions), 0))
    FROM accounts WHERE uid = @uid AND passwordSet = @passwordSet`);
  const use = database.prepare('UPDATE sessions SET used = max(used, ?) WHERE id = ?');

  const unstored = new Map<string, HeldSession>();

  function store(session: HeldSession): boolean {
    const isStored = writeIfPossible(() => insert.run(session));
    if (isStored) unstored.delete(session.id);
    else unstored.set(session.id, session);
    return isStored;
  }
  setInterval(() => [...unstored.values()].every(store), STORE_RETRY_INTERVAL).unref();

  function find(id: string): { session: Session; account: Account } | undefined {
    const unstoredSession = unstored.get(id);
    const session = unstoredSession ?? byId.get(id);
    const account = session && accounts.find(session.uid);
    if (!account || (unstoredSession && unstoredSession.passwordSet !== account.passwordSet))
      return undefined;
    return { session, account };
  }

  const sign = (account: Account, session: Session) => {
    const seconds = Math.floor(+monotonicNow() / 1000);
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
      currentDate: monotonicNow(),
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

/** When this caller signed in, in epoch ms. */
export const signedInAt = (caller: Caller) => Number(caller.claims.auth_time) * 1000;

const fingerprint = (refreshToken: string) => createHash('sha256').update(refreshToken).digest('base64url');
