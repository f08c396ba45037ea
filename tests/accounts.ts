/** The accounts of a fresh installation, and the password of every account in the tests. */
export const ACCOUNTS = { technician: 'tech@example.com', manager: 'manager@example.com' };
export const PASSWORD = 'correct horse battery';

/** By this the server knows whoever prepares a test: no access rule stands in the way. */
export const SERVICE_KEY = 'what-goes-on-behind-the-stage';

/** Who works in which role. */
export const STAFF = {
  superadmin: ACCOUNTS.manager,
  admin: 'boss@example.com',
  utente: 'anna@example.com',
  receptionist: 'desk@example.com',
  lettore: 'reader@example.com',
  manutentore: 'fixer@example.com',
};

/** All who have an account from the start. `backstage.hire` gives them their rights, and others an account too. */
export const PEOPLE = [...new Set([...Object.values(ACCOUNTS), ...Object.values(STAFF)]), 'luca@example.com'];
