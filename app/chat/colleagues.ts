import { readOnServer } from '../ground/reading';
import { operatorName } from '../register/register-record';
import { roleRecords } from '../shell/role-record';

/** How the chat calls somebody. */
export const nameOf = (email: string) => operatorName(email).toUpperCase();

/**
 * Everybody with a role, by e-mail, as choices of a list. Only the office may read who that is. A device remembers some
 * of them, its own user at least, and so cannot answer in the server's place.
 */
export async function readColleagues(sign = '') {
  const { docs } = await readOnServer(roleRecords());
  return docs.map((record): [email: string, label: string] => [
    record.id,
    `👤 ${sign}${nameOf(record.id)} (${record.data().role ?? 'utente'})`,
  ]);
}
