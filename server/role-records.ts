import type { Documents } from './documents/model';
import { nameOf } from './documents/values/names';

const pathOf = (email: string) => `ruoli_utenti/${email}`;
const recordOf = (email: string) => nameOf(pathOf(email));

export const hasRole = (documents: Documents, email: string): boolean =>
  documents.find(pathOf(email)) !== undefined;

export function roleOf(documents: Documents, email: string): string | undefined {
  const role = documents.find(pathOf(email))?.fields.role;
  return role && 'stringValue' in role ? role.stringValue : undefined;
}

/** Gives an account a role in all stores, and keeps the other fields of its record. */
export async function giveRole(documents: Documents, email: string, uid: string, role: string) {
  const fields = {
    email: { stringValue: email },
    uid: { stringValue: uid },
    role: { stringValue: role },
    locali_assegnati: { arrayValue: { values: [{ stringValue: 'ALL' }] } },
  };
  const now = ['creato_il', 'aggiornato_il'].map((fieldPath) => ({
    fieldPath,
    setToServerValue: 'REQUEST_TIME',
  }));
  await documents.commit('server', [
    {
      update: { name: recordOf(email), fields },
      updateMask: { fieldPaths: Object.keys(fields) },
      updateTransforms: now,
    },
  ]);
}

/** Changes a user's role, but not their stores. A user without a role gets the new one in all stores. */
export async function changeRole(documents: Documents, email: string, uid: string, role: string) {
  if (!hasRole(documents, email)) return giveRole(documents, email, uid, role);
  const update = { name: recordOf(email), fields: { role: { stringValue: role } } };
  await documents.commit('server', [{ update, updateMask: { fieldPaths: ['role'] } }]);
}

/**
 * Removes the role of an e-mail address. Needed for deleted accounts: the next person to sign up with the address would
 * get the old rights.
 */
export async function withdrawRole(documents: Documents, email: string) {
  await documents.commit('server', [{ delete: recordOf(email) }]);
}
