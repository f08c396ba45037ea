import { may } from '../ground/rights';
import type { Role } from '../ground/state';
import { showCustomAlert } from '../shell/dialogs';
import { type TextKey, text } from '../shell/dictionary';
import type { RoleRecord } from '../shell/role-record';

/** The roles that the staff form offers, with the dictionary keys of their names. */
export const OFFERED_ROLES = {
  utente: 'opt_ruolo_utente',
  admin: 'opt_ruolo_admin',
  superadmin: 'opt_ruolo_sa',
  lettore: 'opt_ruolo_lettore',
  receptionist: 'opt_ruolo_receptionist',
  manutentore: 'opt_ruolo_manutentore',
} satisfies Partial<Record<Role, TextKey>>;

/** Returns the role to show in the form: `utente` if there is none, or one that cannot be assigned. */
export const offeredRole = ({ role }: RoleRecord) => (role && role in OFFERED_ROLES ? role : 'utente');

/** Returns `true` if the user may not manage the staff, and shows a message. */
export function isTurnedAway() {
  const turnedAway = !may('manageStaff');
  if (turnedAway) showCustomAlert(text('js_azione_riservata_sa'), text('js_accesso_negato'), '🚫');
  return turnedAway;
}
