import { readSoon } from '../ground/reading';
import { operatorName } from '../register/register-record';
import { roleRecords } from '../shell/role-record';

/** How the chat calls somebody. */
export const nameOf = (email: string) => operatorName(email).toUpperCase();

/** Everybody with a role, by e-mail, as choices of a list. Only the office may read who that is. */
export async function readColleagues(sign = '') {
  const { docs } = await readSoon(roleRecords());
  return docs.map((record): [email: string, label: string] => [
    record.id,
    `👤 ${sign}${nameOf(record.id)} (${record.data().role ?? 'utente'})`,
  ]);
}
