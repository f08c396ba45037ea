/*
 * Tests the account calls against a real HTTP server on a local port, with a database in memory.
 * The tests share this database, one set of accounts and sessions, and the rate limits, so their
 * order matters: some sign in to accounts that earlier ones created. Calls also use up limits that
 * later tests need, which is why two of them first move a stopped clock ahead. Where a restart
 * matters, open() puts a further set of sessions on the same database, which knows only what was
 * stored there.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openDatabase } from '../database';
import type { HttpRequest, HttpResponse } from '../http';
import { type Listening, listen } from '../listen';
import { rateLimiter } from '../rate-limiter';
import { openAccounts } from './accounts';
import { accountCalls } from './calls';
import { knownDevices } from './known-devices';
import { openSessions } from './sessions';

const database = openDatabase(':memory:');
const accounts = openAccounts(database);
const secret = Buffer.alloc(32, 'secret');
/**
 * Each call acts like a server restart on the same data. The last argument is false for addresses
 * that start with "stranger": the last test needs accounts without a role.
 */
const open = () => openSessions(database, accounts, secret, (email) => !email.startsWith('stranger'));
const sessions = open();
/**
 * Filled by the callback that the server awaits before it deletes an account, so the deletion test
 * can see that it ran.
 */
const forgotten: string[] = [];
let server: Listening;

beforeAll(async () => {
  const calls = accountCalls(
    accounts,
    sessions,
    knownDevices(secret),
    async ({ email }) => void forgotten.push(email),
  );
  // Port 0 lets the system choose a free port, so requests must take theirs from server.address.
  server = await listen({ host: '127.0.0.1', port: 0 }, [['/', calls]]);
});
afterAll(() => server.stop());

type Answer = Record<string, string> & { error?: { message: string } };

/**
 * The service chooses the call by the path alone, so the key in the query changes nothing.
 */
async function post(path: string, body: string): Promise<Answer> {
  const answer = await fetch(`${server.address}${path}?key=local`, { method: 'POST', body });
  return (await answer.json()) as Answer;
}
const call = (method: string, input: object) =>
  post(`/identitytoolkit.googleapis.com/v1/accounts:${method}`, JSON.stringify(input));
const renew = (refreshToken: string) =>
  post('/securetoken.googleapis.com/v1/token', `grant_type=refresh_token&refresh_token=${refreshToken}`);
/**
 * Keeps the code before the explanation: "WEAK_PASSWORD : Password should be..." gives
 * "WEAK_PASSWORD". A successful answer has no error and gives undefined.
 */
const reason = (answer: Answer) => answer.error?.message.split(' : ')[0];

test('an e-mail address names the same account in upper and lower case', async () => {
  const created = await call('signUp', { email: 'Anna@Example.com', password: 'one two' });
  expect(created).toMatchObject({ email: 'anna@example.com', expiresIn: '3600' });
  expect(reason(await call('signUp', { email: 'anna@example.COM', password: 'one two' }))).toBe(
    'EMAIL_EXISTS',
  );

  const signedIn = await call('signInWithPassword', { email: 'ANNA@example.com', password: 'one two' });
  expect(signedIn.localId).toBe(created.localId);
  expect(await sessions.identify(signedIn.idToken)).toMatchObject({
    uid: created.localId,
    email: 'anna@example.com',
  });
  const renewed = await renew(signedIn.refreshToken!);
  expect(await sessions.identify(renewed.id_token)).toMatchObject({ uid: created.localId });
});

test('on a full disk, users can sign in, and stay signed in until a restart or a new password', async () => {
  // Must come before open(), so that intervals started from there on run only when the test
  // advances them. Other timers stay real, since the HTTP calls need them.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  const { refreshToken } = await call('signUp', { email: 'bruno@example.com', password: 'password' });
  const { begin, identify, renew: renewHere } = open();
  const signIn = async (password: string) => begin((await accounts.signIn('bruno@example.com', password))!);
  const bruno = { email: 'bruno@example.com' };
  const ended = { kind: 'UNAUTHENTICATED' };

  // SQLite now refuses writes but still reads, as on a full disk.
  database.pragma('query_only = ON');
  expect(await renew(refreshToken!)).toHaveProperty('id_token');
  const { idToken, refreshToken: held } = await signIn('password');
  expect(await identify((await renewHere(held)).idToken)).toMatchObject(bruno);
  // The session could not be written, so only the instance that began it knows it. A fresh one, as
  // after a restart, must reject its token.
  await expect(open().identify(idToken)).rejects.toMatchObject(ended);
  database.pragma('query_only = OFF');
  // Once writing works again, half a minute is enough for the waiting session to reach the
  // database, where a new instance finds it.
  vi.advanceTimersByTime(30_000);
  expect(await open().identify(idToken)).toMatchObject(bruno);

  database.pragma('query_only = ON');
  const other = await signIn('password');
  database.pragma('query_only = OFF');
  // The password changes while the second session is still unwritten. That session must end too,
  // and must not come back as valid when the waiting writes are made up for below.
  await accounts.setPassword(other.uid, 'another');
  for (const token of [idToken, other.idToken]) await expect(identify(token)).rejects.toMatchObject(ended);
  vi.advanceTimersByTime(30_000);
  await expect(open().identify(other.idToken)).rejects.toMatchObject(ended);
  vi.useRealTimers();
});

// An unknown account gets the same code as a wrong password, so the answer does not tell which
// addresses exist. The name "constructor" is inherited by every plain object, so it checks that
// only the service's own calls can be reached.
test.each([
  ['signUp', { email: 'nobody', password: 'long enough' }, 'INVALID_EMAIL'],
  ['signUp', { email: 'b@example.com', password: 'short' }, 'WEAK_PASSWORD'],
  ['signUp', { email: ['b@example.com'], password: {} }, 'INVALID_REQUEST'],
  ['signInWithPassword', { email: 'nobody@example.com', password: 'whatever' }, 'INVALID_LOGIN_CREDENTIALS'],
  ['lookup', { idToken: 'e30.e30.e30' }, 'TOKEN_EXPIRED'],
  ['constructor', {}, 'OPERATION_NOT_ALLOWED'],
])('%s with %o is refused: %s', async (method, input, expected) => {
  expect(reason(await call(method, input))).toBe(expected);
});

test('a new password ends all other sessions of the account at once', async () => {
  const elsewhere = await call('signUp', { email: 'carla@example.com', password: 'first one' });
  const here = await call('signInWithPassword', { email: 'carla@example.com', password: 'first one' });

  const changed = await call('update', { idToken: here.idToken, password: 'second one' });
  // The update begins a new session after it stores the password, so the device that made the
  // change stays signed in with the tokens from this answer.
  expect(await sessions.identify(changed.idToken)).toMatchObject({ email: 'carla@example.com' });
  await expect(sessions.identify(elsewhere.idToken)).rejects.toMatchObject({ kind: 'UNAUTHENTICATED' });
  expect(reason(await renew(elsewhere.refreshToken!))).toBe('TOKEN_EXPIRED');
  expect(
    reason(await call('signInWithPassword', { email: 'carla@example.com', password: 'first one' })),
  ).toBe('INVALID_LOGIN_CREDENTIALS');
});

test('users can delete their own account, but cannot change its e-mail address', async () => {
  const { idToken } = await call('signUp', { email: 'dino@example.com', password: 'password' });
  expect(reason(await call('update', { idToken, email: 'boss@example.com' }))).toBe('OPERATION_NOT_ALLOWED');
  // Deletion needs a sign-in from the last five minutes; the sign-up above counts as one.
  expect(await call('delete', { idToken })).toEqual({});
  expect(forgotten).toEqual(['dino@example.com']);
  expect(accounts.findByEmail('dino@example.com')).toBeUndefined();
});

test('a token that was issued before a change of role gives the new role at once', async () => {
  const { idToken, localId } = await call('signUp', { email: 'emma@example.com', password: 'password' });
  // The token stays as it was issued, so the role must come from the account at the time of the
  // check, not from the token's contents.
  accounts.setRole(localId!, 'admin');
  expect((await sessions.identify(idToken))?.claims.role).toBe('admin');
  accounts.setRole(localId!, null);
  expect((await sessions.identify(idToken))?.claims.role).toBeUndefined();
});

test('of many simultaneous password guesses, only a few are checked', async () => {
  await call('signUp', { email: 'franco@example.com', password: 'password' });
  // The calls start without waiting for each other. Attempts are counted before the password
  // check, so 10 of the 30 use up the limit for this account and sender, and 20 are refused
  // unchecked.
  const guesses = Array.from({ length: 30 }, (_, n) =>
    call('signInWithPassword', { email: 'franco@example.com', password: `guess ${n}` }),
  );
  const reasons = (await Promise.all(guesses)).map(reason);
  expect(reasons.filter((text) => text === 'INVALID_LOGIN_CREDENTIALS')).toHaveLength(10);
  expect(reasons.filter((text) => text === 'TOO_MANY_ATTEMPTS_TRY_LATER')).toHaveLength(20);
  // Anna, from the first test, signs in from the same address. The limit of 10 counts account and
  // sender together, so Franco's guesses do not stop her.
  expect(reason(await call('signInWithPassword', { email: 'anna@example.com', password: 'one two' }))).toBe(
    undefined,
  );
});

test('a year without use ends a session, but a wrong server date does not', async () => {
  const { refreshToken } = await call('signUp', { email: 'ida@example.com', password: 'password' });
  // Two years ahead, beyond the one-year limit. Starting up with this date must not end sessions
  // that are in use.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 365 * 86_400_000 });
  open();
  vi.useRealTimers();
  expect((await renew(refreshToken!)).user_id).toBeDefined();
  // The opposite error: sessions used or begun under a date years in the past must not look unused
  // for years once the date is right and the server restarts.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2015-01-01') });
  await renew(refreshToken!);
  const begunThen = await call('signInWithPassword', { email: 'ida@example.com', password: 'password' });
  vi.useRealTimers();
  open();
  expect((await renew(begunThen.refreshToken!)).user_id).toBeDefined();
  const { user_id } = await renew(refreshToken!);
  expect(user_id).toBeDefined();
  // Makes the stored last use 366 days old, one more than a year, while the clock stays right. Now
  // the next start must end the session.
  database.prepare('UPDATE sessions SET used = used - ? WHERE uid = ?').run(366 * 86_400_000, user_id);
  open();
  expect(reason(await renew(refreshToken!))).toBe('TOKEN_EXPIRED');
});

test("correcting the server's date signs nobody out, neither at once nor after a restart", async () => {
  const { idToken, refreshToken } = await call('signUp', { email: 'gina@example.com', password: 'password' });
  const gina = { email: 'gina@example.com' };
  // Nine hours is far more than a token's one hour, but only Date moves. The token stays valid
  // because its age does not depend on the date.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 9 * 3_600_000 });
  expect(await sessions.identify(idToken)).toMatchObject(gina);
  vi.useRealTimers();
  // Simulate a restart after the server's date was corrected: the token has expired, but its session is still valid.
  const started = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 9 * 3_600_000);
  await expect(sessions.identify(idToken)).rejects.toMatchObject({ kind: 'UNAUTHENTICATED' });
  // This code differs from TOKEN_EXPIRED on purpose: it leaves the user signed in, so that the
  // refresh token can still fetch a new ID token, as the next line does.
  expect(reason(await call('lookup', { idToken }))).toBe('INVALID_ID_TOKEN');
  expect(await sessions.identify((await renew(refreshToken!)).id_token)).toMatchObject(gina);
  started.mockRestore();
});

test('a corrected server date does not make the rate limiter block users', () => {
  const signIns = rateLimiter(2, 1000);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 });
  // If the limiter went by Date, this use would be given back only after a day and a second. That
  // is far beyond the two seconds that two uses may take, so the take below would fail.
  signIns.take('anna');
  vi.useRealTimers();
  expect(signIns.take('anna')).toBe(true);
});

test('password guesses do not lock out a device that has signed in to the account before', async () => {
  const account = { email: 'gina@example.com', password: 'password' };
  // Set the clock an hour ahead and stop it, so that the rate limits no longer count the requests of earlier tests.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  vi.advanceTimersByTime(3_600_000);
  // Gina exists already if the earlier test has run. The answer is not checked, so the test works
  // either way.
  await call('signUp', account);
  const signIn = (password: string, cookie = '') =>
    fetch(`${server.address}/identitytoolkit.googleapis.com/v1/accounts:signInWithPassword`, {
      method: 'POST',
      headers: { cookie },
      body: JSON.stringify({ ...account, password }),
    });
  // When a signed-in page starts, its device gets a cookie. The server recognises the device by this cookie.
  const { idToken } = (await (await signIn('password')).json()) as Answer;
  const lookup = await fetch(`${server.address}/identitytoolkit.googleapis.com/v1/accounts:lookup`, {
    method: 'POST',
    body: JSON.stringify({ idToken }),
  });
  // Only the name and value go back to the server; the attributes after the first semicolon are
  // for the browser.
  const cookie = lookup.headers.get('set-cookie')!.split(';')[0]!;
  // These guesses carry no cookie and count for the shared address. With the clock stopped,
  // nothing is given back, so the address stays blocked below.
  await Promise.all(Array.from({ length: 40 }, (_, n) => signIn(`guess ${n}`)));
  // Changes the first character of the device ID, so that the signature no longer fits. An "x"
  // becomes "y", since writing "x" again would leave the cookie genuine.
  const forged = cookie.replace(/=./, (first) => (first === '=x' ? '=y' : '=x'));
  const answers = [
    await signIn('password'),
    await signIn('password', forged),
    await signIn('password', cookie),
  ];
  // All three send the right password. Only the genuine cookie gets its own count; the forged one
  // counts for the blocked address, like no cookie.
  expect(answers.map(({ status }) => status)).toEqual([400, 400, 200]);

  const guesses = await Promise.all(Array.from({ length: 12 }, (_, n) => signIn(`guess ${n}`, cookie)));
  const reasons = await Promise.all(guesses.map(async (answer) => reason((await answer.json()) as Answer)));
  // The cookie gives no free guesses: the device has its own limit of 10, so 2 of 12 are refused.
  // Its successful sign-in was given back and does not count.
  expect(reasons.filter((text) => text === 'TOO_MANY_ATTEMPTS_TRY_LATER')).toHaveLength(2);
  vi.useRealTimers();
});

test('a device with hundreds of accounts keeps cookies for the latest 50', () => {
  const devices = knownDevices(secret);
  // Plays the browser's cookie store. A Map keeps the order of insertion, so the oldest cookies
  // are sent first, as remember() expects.
  const kept = new Map<string, string>();
  const request = () =>
    ({ headers: { cookie: [...kept].map((cookie) => cookie.join('=')).join('; ') } }) as HttpRequest;
  const takeCookies = (_: string, cookies: string[]) => {
    for (const cookie of cookies) {
      const [, name, value] = /^([^=]+)=([^;]*)/.exec(cookie)!;
      // The server deletes a cookie by sending it again with an age of zero. The semicolon is part
      // of the match, so that only a whole zero counts.
      if (cookie.includes('Max-Age=0;')) kept.delete(name!);
      else kept.set(name!, value!);
    }
  };
  const response = { setHeader: takeCookies } as unknown as HttpResponse;
  const people = Array.from({ length: 300 }, (_, n) => `cook${n}@example.com`);
  for (const email of people) devices.remember(request(), response, email);
  expect(kept.size).toBe(50);
  // With 50 cookies held, each new account pushes out the oldest one, which leaves cook250 to
  // cook299.
  expect(people.filter((email) => devices.recognize(request(), email))).toEqual(people.slice(-50));
});

test("a user's sign-ins and password changes run one after the other, even from ten devices", async () => {
  // Set the clock two hours ahead and stop it, so that the rate limits no longer count the requests of earlier tests.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  vi.advanceTimersByTime(7_200_000);
  const account = { email: 'hugo@example.com', password: 'password' };
  const { idToken } = await call('signUp', account);
  let [running, most, done] = [0, 0, 0];
  const work = async () => {
    most = Math.max(most, ++running);
    // This timer is real, because only Date and performance are faked. The wait gives calls that
    // wrongly overlap time to raise the highest count.
    await new Promise((later) => setTimeout(later, 5));
    running--;
    done++;
    // For signIn this means a wrong password, so the server begins no session and gives no attempt
    // back.
    return undefined;
  };
  const spies = [
    vi.spyOn(accounts, 'setPassword').mockImplementation(work),
    vi.spyOn(accounts, 'signIn').mockImplementation(work),
  ];
  const post = (method: string, input: object, cookie = '') =>
    fetch(`${server.address}/identitytoolkit.googleapis.com/v1/accounts:${method}`, {
      method: 'POST',
      headers: { cookie },
      body: JSON.stringify(input),
    });
  await Promise.all(Array.from({ length: 40 }, () => post('update', { idToken, password: 'password' })));
  // The address may set 30 passwords at once and the sign-up used one, so 29 of the 40 updates get
  // through, one at a time.
  expect([most, done]).toEqual([1, 29]);

  // Sends no cookie, so each lookup makes up a new device ID.
  const device = async (idToken?: string) =>
    (await post('lookup', { idToken })).headers.get('set-cookie')!.split(';')[0];
  const devices = await Promise.all(Array.from({ length: 10 }, () => device(idToken)));
  await Promise.all(devices.map((cookie) => post('signInWithPassword', account, cookie)));
  // Ten devices have ten separate counts, but share one queue for the account: 29 and 10 make 39,
  // still one at a time.
  expect([most, done]).toEqual([1, 39]);

  // For accounts without a role, sign-ins from one IP address run one after the other, even if the accounts differ.
  vi.advanceTimersByTime(3_600_000);
  const strangers = Array.from({ length: 4 }, (_, n) => ({ ...account, email: `stranger${n}@example.com` }));
  const known = await Promise.all(
    strangers.map(async (stranger) => device((await call('signUp', stranger)).idToken)),
  );
  // Each stranger sends a genuine cookie, but without a role it is ignored and all four queue
  // under their common address. That brings the total to 43.
  await Promise.all(strangers.map((stranger, n) => post('signInWithPassword', stranger, known[n])));
  expect([most, done]).toEqual([1, 43]);
  for (const spy of spies) spy.mockRestore();
  vi.useRealTimers();
});
