/*
 * Checks that the `code` of an error alone decides the kind of refusal: the errors have no
 * message, and a missing file counts as the request's fault, unlike a full disk.
 */
import { expect, test, vi } from 'vitest';
import { asRefusal } from './refusal';

test.each([
  // The client package retries after UNAVAILABLE, and gives up after INVALID_ARGUMENT.
  ['SQLITE_IOERR_WRITE', 'UNAVAILABLE'],
  ['SQLITE_FULL', 'UNAVAILABLE'],
  ['SQLITE_BUSY_SNAPSHOT', 'UNAVAILABLE'],
  ['ENOSPC', 'UNAVAILABLE'],
  ['SQLITE_CONSTRAINT_UNIQUE', 'INVALID_ARGUMENT'],
  ['ENOENT', 'INVALID_ARGUMENT'],
])('an error with the code %s is answered with %s', (code, kind) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(asRefusal(Object.assign(new Error(), { code })).kind).toBe(kind);
});
