import { readOnServer } from '../ground/reading';
import { operatorName } from '../register/register-record';
import { roleRecords } from '../shell/role-record';

/** How the chat calls somebody. */
const nameOf = (email: string) => operatorName(email).toUpperCase();

/** How somebody is called beside others: of two whose names are alike, the whole address tells which one it is. */
export const nameAmong = (others: readonly string[], email: string) =>
  others.some((other) => other !== email && nameOf(other) === nameOf(email))
    ? `${nameOf(email)} (${email})`
    : nameOf(email);

/**
 * Everybody with a role, by e-mail, as choices of a list. Only the office may read who that is. A device remembers some
 * of them, its own user at least, and so cannot answer in the server's place.
 */
export async function readColleagues(sign = '') {
  const { docs } = await readOnServer(roleRecords());
  const everybody = docs.map(({ id }) => id);
  return docs.map((record): [email: string, label: string] => [
    record.id,
    `👤 ${sign}${nameAmong(everybody, record.id)} (${record.data().role ?? 'utente'})`,
  ]);
}
