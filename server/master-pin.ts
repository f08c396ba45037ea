import { isDeepStrictEqual } from 'node:util';
import type { Documents } from './documents/model';
import { nameOf } from './documents/values/names';

const PATH = 'accesso_master/pin';

/**
 * Stores the master PIN of the settings in a record that only managers and technicians may read. Without a PIN, deletes
 * the record.
 */
export async function storeMasterPin(documents: Documents, pin: string | undefined) {
  const fields = pin ? { pin: { stringValue: pin } } : undefined;
  // Write only if the PIN has changed, so that the server can start on a full disk.
  if (isDeepStrictEqual(documents.find(PATH)?.fields, fields)) return;
  const name = nameOf(PATH);
  await documents.commit('server', [fields ? { update: { name, fields } } : { delete: name }]);
}
