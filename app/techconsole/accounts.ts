import type { Role } from '../ground/state';
import { spoken } from '../shell/dictionary';

export interface Account {
  email: string;
  role?: Role;
}

/**
 * Returns the accounts that the technician can act as: first the technician's own, then the others by role and e-mail.
 */
export function accountChoices(accounts: Account[], technician: string) {
  const others = accounts
    .filter(({ email }) => email !== technician)
    .sort((a, b) => (a.role ?? '').localeCompare(b.role ?? '', 'it') || a.email.localeCompare(b.email, 'it'));
  return [
    { email: technician, label: `[TECH] ${technician} (${spoken('Predefinito', 'Default')})` },
    ...others.map(({ email, role }) => ({ email, label: `[${(role || 'utente').toUpperCase()}] ${email}` })),
  ];
}
