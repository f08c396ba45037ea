import { readOnServer } from '../ground/reading';
import { operatorName } from '../register/register-record';
import { type RoleRecord, roleRecords } from '../shell/role-record';

const nameOf = (email: string) => operatorName(email).toUpperCase();

/** A colleague's name, with the e-mail address if anyone else in the list `others` has the same name. */
export const nameAmong = (others: readonly string[], email: string) =>
  others.some((other) => other !== email && nameOf(other) === nameOf(email))
    ? `${nameOf(email)} (${email})`
    : nameOf(email);

/**
 * Returns all users with a role for whom `isWanted` returns `true`, as options of a list. Asks the server, since the
 * cache may lack some. The server allows this only to managers, receptionists and technicians.
 */
export async function readColleagues(sign = '', isWanted = (_: RoleRecord) => true) {
  const { docs } = await readOnServer(roleRecords());
  const everybody = docs.map(({ id }) => id);
  return docs
    .filter((record) => isWanted(record.data()))
    .map((record): [email: string, label: string] => [
      record.id,
      `👤 ${sign}${nameAmong(everybody, record.id)} (${record.data().role ?? 'utente'})`,
    ]);
}
