import type { Accounts } from './accounts/accounts';
import { inventPassword } from './accounts/passwords';
import { CannotStart } from './cannot-start';
import type { Documents } from './documents/model';
import type { Installation } from './installation';
import { giveRole, hasRole, roleOf, takeRole } from './role-records';
import type { FirstAccount } from './settings';

/** What the first accounts are for, and their addresses unless the settings name others. */
const FIRST = {
  tech: { title: 'The technician', address: 'tech@zelu.local' },
  superadmin: { title: 'The company manager', address: 'admin@zelu.local' },
};

interface Places {
  installation: Installation;
  accounts: Accounts;
  documents: Documents;
}

/**
 * Sees to it that the account of this role exists, and returns its address. It is noted as done at the very end, so
 * that the next start makes up for one that was cut off half way.
 */
export async function ensureFirstAccount(
  role: keyof typeof FIRST,
  given: FirstAccount,
  { installation, accounts, documents }: Places,
): Promise<string> {
  const { title, address } = FIRST[role];
  const known = installation.get(role);
  const email = given.email ?? known ?? address;
  if (email === known) return email;
  // That one account would see the technician's console alone, and nobody could set up the company.
  if (email === installation.get(role === 'tech' ? 'superadmin' : 'tech')) {
    throw new CannotStart(
      `${email} cannot be both the technician and the company manager. Set another address: TECH_EMAIL or ADMIN_EMAIL.`,
    );
  }

  const present = accounts.findByEmail(email);
  if (!present || !hasRole(documents, email)) {
    // Anybody can sign up, with any address. Without a role, nobody has said yet that the account is who it says.
    if (present) accounts.delete(present.uid);
    const password = given.password ?? inventPassword();
    // Shown before the account exists: in the other order, a crash in between would leave a password nobody knows.
    console.log(
      `${title} signs in as ${email}, ${given.password ? 'password as set' : `password ${password}`}`,
    );
    await accounts.create(email, password);
  }
  await giveRole(documents, email, accounts.findByEmail(email)!.uid, role);
  // No list of users shows a technician: nobody could take the rights of the one before.
  if (role === 'tech' && known && roleOf(documents, known) === role) await takeRole(documents, known);
  installation.set(role, email);
  return email;
}
