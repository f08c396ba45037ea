import { expect, test, vi } from 'vitest';
import { asRefusal } from './refusal';

test.each([
  // What the client package hears as final it gives up; what is worth another try, it tries again.
  ['SQLITE_IOERR_WRITE', 'UNAVAILABLE'],
  ['SQLITE_FULL', 'UNAVAILABLE'],
  ['SQLITE_BUSY_SNAPSHOT', 'UNAVAILABLE'],
  ['ENOSPC', 'UNAVAILABLE'],
  ['SQLITE_CONSTRAINT_UNIQUE', 'INVALID_ARGUMENT'],
  ['ENOENT', 'INVALID_ARGUMENT'],
])('%s is answered with %s', (code, kind) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(asRefusal(Object.assign(new Error(), { code })).kind).toBe(kind);
});
