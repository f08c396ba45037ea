import { readOnServer } from '../ground/reading';
import { operatorName } from '../register/register-record';
import { roleRecords } from '../shell/role-record';

const nameOf = (email: string) => operatorName(email).toUpperCase();

/** A colleague's name, with the e-mail address if another colleague has the same name. */
export const nameAmong = (others: readonly string[], email: string) =>
  others.some((other) => other !== email && nameOf(other) === nameOf(email))
    ? `${nameOf(email)} (${email})`
    : nameOf(email);

/**
 * All users with a role, as options of a list. Only office users may read them all. Asks the server, since the cache
 * has only some, such as this device's user.
 */
export async function readColleagues(sign = '') {
  const { docs } = await readOnServer(roleRecords());
  const everybody = docs.map(({ id }) => id);
  return docs.map((record): [email: string, label: string] => [
    record.id,
    `👤 ${sign}${nameAmong(everybody, record.id)} (${record.data().role ?? 'utente'})`,
  ]);
}
