import type { Role } from '../ground/state';
import { spoken } from '../shell/dictionary';

export interface Account {
  email: string;
  role?: Role;
}

/** The accounts that the technician can impersonate, sorted by role and e-mail after the technician's own. */
export function accountChoices(accounts: Account[], technician: string) {
  const others = accounts
    .filter(({ email }) => email !== technician)
    .sort((a, b) => (a.role ?? '').localeCompare(b.role ?? '', 'it') || a.email.localeCompare(b.email, 'it'));
  return [
    { email: technician, label: `[TECH] ${technician} (${spoken('Predefinito', 'Default')})` },
    ...others.map(({ email, role }) => ({ email, label: `[${(role || 'utente').toUpperCase()}] ${email}` })),
  ];
}
