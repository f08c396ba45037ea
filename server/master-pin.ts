import { isDeepStrictEqual } from 'node:util';
import type { Documents } from './documents/model';
import { nameOf } from './documents/values/names';

const PATH = 'accesso_master/pin';

/** Keeps the master PIN of the settings where the access rules show it to managers alone. */
export async function keepMasterPin(documents: Documents, pin: string | undefined) {
  const fields = pin ? { pin: { stringValue: pin } } : undefined;
  // With nothing to write, the server starts on a full disk too.
  if (isDeepStrictEqual(documents.find(PATH)?.fields, fields)) return;
  const name = nameOf(PATH);
  await documents.commit('server', [fields ? { update: { name, fields } } : { delete: name }]);
}
