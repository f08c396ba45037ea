import { may } from '../ground/rights';
import type { Role } from '../ground/state';
import { showCustomAlert } from '../shell/dialogs';
import { type TextKey, text } from '../shell/dictionary';
import type { RoleRecord } from '../shell/role-record';

/** The roles that the company gives to its people, by the names that the form offers. */
export const OFFERED_ROLES = {
  utente: 'opt_ruolo_utente',
  admin: 'opt_ruolo_admin',
  superadmin: 'opt_ruolo_sa',
  lettore: 'opt_ruolo_lettore',
  receptionist: 'opt_ruolo_receptionist',
  manutentore: 'opt_ruolo_manutentore',
} satisfies Partial<Record<Role, TextKey>>;

/** The role that the form shows for a record: the humblest one where it has none, or none that is offered. */
export const offeredRole = ({ role }: RoleRecord) => (role && role in OFFERED_ROLES ? role : 'utente');

/** A store's administrator does not manage the staff, and is told so. */
export function isTurnedAway() {
  const turnedAway = !may('manageStaff');
  if (turnedAway) showCustomAlert(text('js_azione_riservata_sa'), text('js_accesso_negato'), '🚫');
  return turnedAway;
}
