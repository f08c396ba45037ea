import type { Accounts } from './accounts/accounts';
import { inventPassword } from './accounts/passwords';
import { CannotStart } from './cannot-start';
import type { Documents } from './documents/model';
import type { Installation } from './installation';
import { giveRole, hasRole, roleOf, withdrawRole } from './role-records';
import type { FirstAccount } from './settings';

/** Titles of the first accounts for the log, and their default e-mail addresses. */
const FIRST_ACCOUNTS = {
  tech: { title: 'The technician', address: 'tech@zelu.local' },
  superadmin: { title: 'The company manager', address: 'admin@zelu.local' },
};

interface Places {
  installation: Installation;
  accounts: Accounts;
  documents: Documents;
}

/** Sets up the first account with this role, if necessary. Returns its e-mail address. */
export async function ensureFirstAccount(
  role: keyof typeof FIRST_ACCOUNTS,
  given: FirstAccount,
  { installation, accounts, documents }: Places,
): Promise<string> {
  const { title, address } = FIRST_ACCOUNTS[role];
  const known = installation.get(role);
  const email = given.email ?? known ?? address;
  if (email === known) return email;
  // The technician and the manager need separate accounts: with a shared one, nobody could set up the company.
  if (email === installation.get(role === 'tech' ? 'superadmin' : 'tech')) {
    throw new CannotStart(
      `${email} cannot be both the technician and the company manager. Set another address: TECH_EMAIL or ADMIN_EMAIL.`,
    );
  }

  const present = accounts.findByEmail(email);
  if (!present || !hasRole(documents, email)) {
    // Anybody can sign up with any address. An account without a role may be a stranger's, so it is replaced.
    if (present) accounts.delete(present.uid);
    const password = given.password ?? inventPassword();
    // Print the password before creating the account: otherwise, after a crash in between, nobody would know it.
    console.log(
      `${title} logs in as ${email}, ${given.password ? 'password as set' : `password ${password}`}`,
    );
    await accounts.create(email, password);
  }
  await giveRole(documents, email, accounts.findByEmail(email)!.uid, role);
  // After a change of technician, remove the old one's role: the head office cannot, since its list of users does not
  // show technicians.
  if (role === 'tech' && known && roleOf(documents, known) === role) await withdrawRole(documents, known);
  // Save the e-mail address last: if the server crashes before, its next start completes the account.
  installation.set(role, email);
  return email;
}
