import type { Documents } from './documents/model';
import { nameOf } from './documents/values/names';

const PATH = 'accesso_master/pin';

/** Keeps the master PIN of the settings where the access rules show it to managers alone. */
export async function keepMasterPin(documents: Documents, pin: string | undefined) {
  const name = nameOf(PATH);
  if (pin) await documents.commit('server', [{ update: { name, fields: { pin: { stringValue: pin } } } }]);
  else if (documents.find(PATH)) await documents.commit('server', [{ delete: name }]);
}
