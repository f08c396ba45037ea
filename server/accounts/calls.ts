import type { HttpRequest, HttpResponse, Service } from '../http';
import { addressOf, readBody, readJson, sendJson } from '../http';
import { oneAtATime } from '../one-at-a-time';
import { PROJECT } from '../project';
import { rateLimiter } from '../rate-limiter';
import { Refusal } from '../refusal';
import type { Account, Accounts } from './accounts';
import type { KnownDevices } from './known-devices';
import { isEmail } from './passwords';
import { type Sessions, signedInAt, TOKEN_SECONDS, TokenIsOver, type Tokens } from './sessions';

type Input = Record<string, unknown>;

const MAX_CALL_SIZE = 16 * 1024;

/** How recent a sign-in must be to change the password or delete the account, in ms. */
const RECENT_MS = 5 * 60_000;

/**
 * Answers the client package's calls about accounts. Do not change the texts of the errors: the package turns them into
 * its error codes.
 */
export function accountCalls(
  accounts: Accounts,
  sessions: Sessions,
  devices: KnownDevices,
  beforeDeletion: (account: Account) => Promise<void>,
): Service {
  // Limits how many wrong passwords can be tried: by one client at one account, by many clients at the same account,
  // and by one client at many accounts.
  const guesses = rateLimiter(10, 30_000);
  const guessesAtAccount = rateLimiter(100, 5_000);
  const guessesFromAddress = rateLimiter(100, 5_000);
  // The known devices of an account share this limit: otherwise, a former employee could use many of them to guess the
  // password.
  const guessesOfKnownDevices = rateLimiter(100, 5_000);
  // Checking a password takes much time even if it is right, and so does hashing a new one. So both are limited for
  // each client.
  const signIns = rateLimiter(30, 1_000);
  const newPasswords = rateLimiter(30, 30_000);
  const inTurn = oneAtATime(100, tooMany);
  const renewals = rateLimiter(60, 10_000);

  async function signUp(input: Input, request: HttpRequest) {
    if (!newPasswords.take(addressOf(request))) throw tooMany();
    const [email, password] = [text(input.email), text(input.password)];
    const account = await inTurn(addressOf(request), () => accounts.create(email, password));
    return { kind: 'identitytoolkit#SignupNewUserResponse', ...(await signedIn(account)) };
  }

  async function signInWithPassword(input: Input, request: HttpRequest, response: HttpResponse) {
    const email = text(input.email).trim().toLowerCase();
    if (!isEmail(email)) throw new Refusal('INVALID_ARGUMENT', 'INVALID_EMAIL');
    // A device that has signed in to this account before is counted separately: others at its address must not lock it
    // out. This is only for staff, since anybody can create accounts without a role.
    const known = accounts.findByEmail(email);
    const device = known && sessions.isOfStaff(known) ? devices.recognize(request, email) : undefined;
    const sender = device ?? addressOf(request);
    const limits = [
      [guesses, `${email} ${sender}`],
      ...(device
        ? ([[guessesOfKnownDevices, email]] as const)
        : ([
            [guessesAtAccount, email],
            [guessesFromAddress, sender],
          ] as const)),
    ] as const;
    // Count the attempt before the password is checked: otherwise many simultaneous guesses would pass.
    if (!signIns.take(sender) || !limits.every(([limit, key]) => limit.take(key))) throw tooMany();
    const password = text(input.password);
    // Check one password at a time for each account (from known devices) or for each address (from others).
    const account = await inTurn(device ? email : sender, () => accounts.signIn(email, password));
    if (!account) throw new Refusal('INVALID_ARGUMENT', 'INVALID_LOGIN_CREDENTIALS');
    for (const [limit, key] of limits) limit.giveBack(key);
    devices.remember(request, response, email, device);
    return { kind: 'identitytoolkit#VerifyPasswordResponse', registered: true, ...(await signedIn(account)) };
  }

  /** Each signed-in page calls this when it starts. If its device has no cookie for this account yet, it gets one. */
  async function lookup(input: Input, request: HttpRequest, response: HttpResponse) {
    const { account } = await owner(input);
    if (!devices.recognize(request, account.email)) devices.remember(request, response, account.email);
    return { kind: 'identitytoolkit#GetAccountInfoResponse', users: [describe(account)] };
  }

  async function update(input: Input, request: HttpRequest) {
    const { account, signedInSince } = await owner(input);
    if (input.email !== undefined && text(input.email).toLowerCase() !== account.email) {
      // Rights depend on the e-mail address: by changing it, a user could get the role of another address.
      throw new Refusal(
        'INVALID_ARGUMENT',
        'OPERATION_NOT_ALLOWED : The e-mail of an account does not change.',
      );
    }
    const profile = (value: unknown, present: string | null) =>
      value === undefined ? present : value === null ? null : text(value);
    accounts.setProfile(
      account.uid,
      profile(input.displayName, account.name),
      profile(input.photoUrl, account.photo),
    );
    if (input.password === undefined) return describe(accounts.find(account.uid)!);

    mustBeRecent(signedInSince);
    const password = text(input.password);
    if (!newPasswords.take(addressOf(request))) throw tooMany();
    await inTurn(account.email, () => accounts.setPassword(account.uid, password));
    const changed = accounts.find(account.uid)!;
    return { ...describe(changed), ...(await signedIn(changed)) };
  }

  async function remove(input: Input) {
    const { account, signedInSince } = await owner(input);
    mustBeRecent(signedInSince);
    await beforeDeletion(account);
    accounts.delete(account.uid);
    return {};
  }

  async function renew(request: HttpRequest) {
    const form = new URLSearchParams((await readBody(request, MAX_CALL_SIZE)).toString('utf8'));
    const refreshToken = form.get('refresh_token') ?? '';
    if (!renewals.take(refreshToken.slice(0, 100))) throw tooMany();
    const tokens = await sessions.renew(refreshToken);
    return {
      access_token: tokens.idToken,
      id_token: tokens.idToken,
      expires_in: String(TOKEN_SECONDS),
      refresh_token: tokens.refreshToken,
      token_type: 'Bearer',
      user_id: tokens.uid,
      project_id: PROJECT,
    };
  }

  const signedIn = async (account: Account) => ({
    email: account.email,
    ...answer(await sessions.begin(account)),
  });

  /** The account whose token came with the call. */
  async function owner(input: Input) {
    const caller = await sessions.identify(text(input.idToken)).catch((error: unknown) => {
      // The token has expired, but the session may still be valid. If the answer were TOKEN_EXPIRED, the package would
      // sign the user out.
      if (error instanceof TokenIsOver) throw new Refusal('INVALID_ARGUMENT', 'INVALID_ID_TOKEN');
      throw error instanceof Refusal ? new Refusal('INVALID_ARGUMENT', 'TOKEN_EXPIRED') : error;
    });
    const account = caller && accounts.find(caller.uid);
    if (!account) throw new Refusal('INVALID_ARGUMENT', 'INVALID_ID_TOKEN');
    return { account, signedInSince: signedInAt(caller) };
  }

  const calls: Record<
    string,
    (input: Input, request: HttpRequest, response: HttpResponse) => Promise<object>
  > = {
    signUp,
    signInWithPassword,
    lookup,
    update,
    delete: remove,
  };

  return async (request, response, url) => {
    if (request.method !== 'POST') throw new Refusal('INVALID_ARGUMENT', 'An account call is a POST.');
    if (url.pathname === '/securetoken.googleapis.com/v1/token')
      return sendJson(response, await renew(request));
    const name = /^\/identitytoolkit\.googleapis\.com\/v1\/accounts:(\w+)$/.exec(url.pathname)?.[1] ?? '';
    const call = Object.hasOwn(calls, name) ? calls[name] : undefined;
    if (!call) throw new Refusal('NOT_FOUND', 'OPERATION_NOT_ALLOWED');
    sendJson(response, await call(await readJson(request, MAX_CALL_SIZE), request, response));
  };
}

function answer({ uid, idToken, refreshToken }: Tokens) {
  return { localId: uid, idToken, refreshToken, expiresIn: String(TOKEN_SECONDS) };
}

function describe(account: Account) {
  return {
    localId: account.uid,
    email: account.email,
    emailVerified: false,
    displayName: account.name ?? undefined,
    photoUrl: account.photo ?? undefined,
    providerUserInfo: [
      {
        providerId: 'password',
        rawId: account.email,
        federatedId: account.email,
        email: account.email,
        displayName: account.name ?? undefined,
        photoUrl: account.photo ?? undefined,
      },
    ],
    createdAt: String(account.created),
    lastLoginAt: String(account.lastLogin),
    validSince: String(Math.floor(account.passwordSet / 1000)),
  };
}

function mustBeRecent(signedInSince: number) {
  if (Date.now() - signedInSince > RECENT_MS) {
    throw new Refusal('INVALID_ARGUMENT', 'CREDENTIAL_TOO_OLD_LOGIN_AGAIN');
  }
}

function text(value: unknown): string {
  if (typeof value !== 'string')
    throw new Refusal('INVALID_ARGUMENT', 'INVALID_REQUEST : A text is missing.');
  return value;
}

const tooMany = () => new Refusal('INVALID_ARGUMENT', 'TOO_MANY_ATTEMPTS_TRY_LATER');
