/*
 * Checks the storage rules against a table of users, paths and permitted actions. `rights` tries
 * the actions one by one and joins the permitted ones into a string, which the tests compare with
 * the expected one.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import type { FileAction } from '../files/model';
import { fileGuard } from './file-guard';

const allows = fileGuard(readFileSync('storage.rules', 'utf8'));

const actions: FileAction[] = ['get', 'list', 'create', 'update', 'delete'];
/**
 * Expected strings must name the actions in the order of `actions`, since `rights` keeps that
 * order.
 */
const everything = actions.join(' ');

const roles = new Map(
  ['lettore', 'utente', 'admin'].map((role) => [
    `ruoli_utenti/${role}@example.com`,
    { role: { stringValue: role } },
  ]),
);

/**
 * Returns what the user `name` may do with the file at `path`. The user `revoked` has an account, but no role record.
 */
function rights(name: string, path: string, sender = 'utente'): string {
  const email = `${name}@example.com`;
  // `hasRole` is true even for `revoked`, so the guard can learn of the missing role only through
  // the lookup.
  const caller = name === 'visitor' ? null : { uid: `uid-${name}`, email, claims: { email }, hasRole: true };
  // The file counts as the caller's own if `sender` equals `name`. By default `utente` sent it.
  const metadata = { uid: `uid-${sender}` };
  const file = { path, size: 1, contentType: 'image/jpeg', metadata, created: 1, updated: 1 };
  // The same file serves as `before` and `after` for all actions, even `create` and `delete`.
  return actions
    .filter((action) =>
      allows(caller, action, path, { before: file, after: file }, (wanted) => {
        const fields = roles.get(wanted);
        return fields && { path: wanted, fields, createTime: 1, updateTime: 1 };
      }),
    )
    .join(' ');
}

// Paths that end in a slash ask about a whole folder: `utente` may list the own folder in
// `utenti_docs`, but not the one above it.
it.each([
  ['visitor', 'allergeni_pdfs/1.pdf', ''],
  ['revoked', 'allergeni_pdfs/1.pdf', ''],
  ['lettore', 'allergeni_pdfs/1.pdf', 'get list'],
  ['utente', 'foto_rilevazioni/haccp_1_uid.jpg', 'get list create update'],
  ['utente', 'locali/Bar Centrale/gas/1_rapporto.pdf', 'get list create update'],
  ['admin', 'locali/Bar Centrale/gas/1_rapporto.pdf', 'get list create delete'],
  ['admin', 'foto_rilevazioni/', 'get list create delete'],
  ['utente', 'utenti_docs/uid-utente/1_attestato.pdf', 'get list'],
  ['utente', 'utenti_docs/uid-lettore/1_attestato.pdf', ''],
  ['utente', 'utenti_docs/', ''],
  ['revoked', 'utenti_docs/uid-revoked/1_attestato.pdf', ''],
  ['admin', 'utenti_docs/uid-utente/1_attestato.pdf', everything],
])('%s may do this with %s: %s', (name, path, expected) => {
  expect(rights(name, path)).toBe(expected);
});

it('only the sender of a photo can replace it', () => {
  const photo = 'foto_rilevazioni/haccp_1_uid.jpg';
  // In the table `utente` is the sender and also has `update` for this photo.
  expect(rights('utente', photo, 'admin')).toBe('get list create');
  expect(rights('admin', photo, 'admin')).toBe(everything);
});
