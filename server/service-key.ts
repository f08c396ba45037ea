import { createHash, timingSafeEqual } from 'node:crypto';
import type { Caller, Identify } from './caller';
import type { Guard } from './documents/model';
import type { FileGuard } from './files/model';

/**
 * Another system of the company, such as the one that collects what sensors measure. On a cloud project it would come with
 * a service account, which the access rules do not concern; here a key from the settings stands in its place.
 */
const SERVICE: Caller = { uid: 'service', email: '', claims: {}, hasRole: true };

const fingerprint = (text: string) => createHash('sha256').update(text).digest();

/** Also knows the service by its key, where there is one. */
export function withServiceKey(identify: Identify, key: string | undefined): Identify {
  if (!key) return identify;
  const expected = fingerprint(key);
  return async (token) =>
    token && timingSafeEqual(fingerprint(token), expected) ? SERVICE : identify(token);
}

const PASSED = { allowed: true, lookedUp: [], reads: 0, expressions: 0 };

export const pastDocumentRules = ({ read, query, write }: Guard): Guard => ({
  read: (caller, ...asked) => (caller === SERVICE ? PASSED : read(caller, ...asked)),
  query: (caller, ...asked) => (caller === SERVICE ? PASSED : query(caller, ...asked)),
  write: (caller, ...asked) => (caller === SERVICE ? PASSED : write(caller, ...asked)),
});

export const pastFileRules =
  (guard: FileGuard): FileGuard =>
  (caller, ...asked) =>
    caller === SERVICE || guard(caller, ...asked);
