import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { Refusal } from '../refusal';

export const MIN_PASSWORD_LENGTH = 6;

export const isEmail = (text: string) => text.length <= 254 && /^[^\s@/]+@[^\s@/]+$/.test(text);

/** One hash takes 32 MB and over 0.1 s: cheap for one sign-in, expensive for a million guesses. */
const COST = { N: 2 ** 15, r: 8, p: 3, maxmem: 64 * 1024 * 1024 };

/** Hashes run outside the main thread, and few at a time, so that other requests need not wait. */
const MAX_RUNNING = 2;
const MAX_QUEUED = 100;

let running = 0;
const queue: (() => void)[] = [];

async function hash(password: string, salt: Buffer): Promise<Buffer> {
  if (queue.length >= MAX_QUEUED) throw new Refusal('INVALID_ARGUMENT', 'TOO_MANY_ATTEMPTS_TRY_LATER');
  if (running >= MAX_RUNNING) await new Promise<void>((turn) => queue.push(turn));
  else running++;
  try {
    return await new Promise((done, failed) =>
      scrypt(password, salt, 32, COST, (error, key) => (error ? failed(error) : done(key))),
    );
  } finally {
    const next = queue.shift();
    if (next) next();
    else running--;
  }
}

/** Returns the password's hash with its new salt, as the text to store. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64')}:${(await hash(password, salt)).toString('base64')}`;
}

const DUMMY_HASH = `${randomBytes(16).toString('base64')}:${randomBytes(32).toString('base64')}`;

/**
 * Whether the password is right. For a missing account, the answer takes just as long: the time must not reveal which
 * accounts exist.
 */
export async function verifyPassword(password: string, stored = DUMMY_HASH): Promise<boolean> {
  const [salt = '', expected = ''] = stored.split(':');
  return timingSafeEqual(await hash(password, Buffer.from(salt, 'base64')), Buffer.from(expected, 'base64'));
}

/** A password that is easy to read out and type: twelve letters and digits, but no l, o, 0 or 1, which look alike. */
export function inventPassword(): string {
  const signs = 'abcdefghijkmnpqrstuvwxyz23456789';
  const letters = Array.from(randomBytes(12), (byte) => signs[byte % signs.length]);
  return letters.join('').replace(/(.{4})(?=.)/g, '$1-');
}
