import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { Refusal } from '../refusal';

export const SHORTEST_PASSWORD = 6;

export const isEmail = (text: string) => text.length <= 254 && /^[^\s@/]+@[^\s@/]+$/.test(text);

/** One hash takes 32 MB and a good tenth of a second: cheap for one sign-in, dear for a million guesses. */
const COST = { N: 2 ** 15, r: 8, p: 3, maxmem: 64 * 1024 * 1024 };

/** Hashes run beside the server's own thread, and few at a time, so that nobody else has to wait for them. */
const AT_ONCE = 2;
const IN_THE_QUEUE = 100;

let running = 0;
const queue: (() => void)[] = [];

async function hash(password: string, salt: Buffer): Promise<Buffer> {
  if (queue.length >= IN_THE_QUEUE) throw new Refusal('INVALID_ARGUMENT', 'TOO_MANY_ATTEMPTS_TRY_LATER');
  if (running >= AT_ONCE) await new Promise<void>((turn) => queue.push(turn));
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

/** What is stored of a password. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64')}:${(await hash(password, salt)).toString('base64')}`;
}

const NOBODY = `${randomBytes(16).toString('base64')}:${randomBytes(32).toString('base64')}`;

/** Takes as long for an account that does not exist, so that the time does not tell which ones do. */
export async function isPassword(password: string, stored = NOBODY): Promise<boolean> {
  const [salt = '', expected = ''] = stored.split(':');
  return timingSafeEqual(await hash(password, Buffer.from(salt, 'base64')), Buffer.from(expected, 'base64'));
}

/** A password that can be read out and typed: twelve letters and digits, none of which looks like another. */
export function inventPassword(): string {
  const signs = 'abcdefghijkmnpqrstuvwxyz23456789';
  const letters = Array.from(randomBytes(12), (byte) => signs[byte % signs.length]);
  return letters.join('').replace(/(.{4})(?=.)/g, '$1-');
}
