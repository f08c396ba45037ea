import { createHash, timingSafeEqual } from 'node:crypto';
import type { Caller, Identify } from './caller';
import type { Guard } from './documents/model';
import type { FileGuard } from './files/model';

/**
 * Another system of the company, such as the collector of sensor data. In a cloud project it would use a service
 * account, which bypasses the access rules. Here it uses a key from the settings.
 */
const SERVICE: Caller = { uid: 'service', email: '', claims: {}, hasRole: true };

const fingerprint = (text: string) => createHash('sha256').update(text).digest();

/**
 * Extends `identify`: the key from the settings identifies another system, which may bypass the access rules. Without a
 * key in the settings, nothing changes.
 */
export function withServiceKey(identify: Identify, key: string | undefined): Identify {
  if (!key) return identify;
  const expected = fingerprint(key);
  return async (token) =>
    token && timingSafeEqual(fingerprint(token), expected) ? SERVICE : identify(token);
}

const ALLOWED = { allowed: true, lookedUp: [], reads: 0, expressions: 0 };

export const exemptFromDocumentRules = ({ read, query, write }: Guard): Guard => ({
  read: (caller, ...asked) => (caller === SERVICE ? ALLOWED : read(caller, ...asked)),
  query: (caller, ...asked) => (caller === SERVICE ? ALLOWED : query(caller, ...asked)),
  write: (caller, ...asked) => (caller === SERVICE ? ALLOWED : write(caller, ...asked)),
});

export const exemptFromFileRules =
  (guard: FileGuard): FileGuard =>
  (caller, ...asked) =>
    caller === SERVICE || guard(caller, ...asked);
