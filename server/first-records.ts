import type { Documents, Fields } from './documents/model';
import { nameOf } from './documents/names';
import type { Role } from './first-accounts';

/** Writes the role record of a first account, unless it has one. */
export async function ensureRoleRecord(documents: Documents, email: string, uid: string, role: Role) {
  const path = `ruoli_utenti/${email}`;
  if (documents.find(path)) return;
  await write(documents, path, {
    email: { stringValue: email },
    uid: { stringValue: uid },
    role: { stringValue: role },
    locali_assegnati: { arrayValue: { values: [{ stringValue: 'ALL' }] } },
  });
}

/** Keeps the master PIN where the access rules show it to managers alone. */
export async function keepMasterPin(documents: Documents, pin: string | undefined) {
  const path = 'accesso_master/pin';
  if (pin) await write(documents, path, { pin: { stringValue: pin } });
  else if (documents.find(path)) await documents.commit('server', [{ delete: nameOf(path) }]);
}

const write = (documents: Documents, path: string, fields: Fields) =>
  documents.commit('server', [{ update: { name: nameOf(path), fields } }]);
