/** The accounts of a fresh installation, and the usual password in the tests. */
export const ACCOUNTS = { technician: 'tech@example.com', manager: 'manager@example.com' };
export const PASSWORD = 'correct horse battery';

/** With this key, tests read and write the database without the access rules. */
export const SERVICE_KEY = 'what-goes-on-behind-the-stage';

/** An account for each role except the technician's. */
export const STAFF = {
  superadmin: ACCOUNTS.manager,
  admin: 'boss@example.com',
  utente: 'anna@example.com',
  receptionist: 'desk@example.com',
  lettore: 'reader@example.com',
  manutentore: 'fixer@example.com',
};

/**
 * The e-mail addresses of the accounts that exist when a journey starts. `backstage.hire` gives an account its role,
 * and creates the account if it is missing.
 */
export const PEOPLE = [...new Set([...Object.values(ACCOUNTS), ...Object.values(STAFF)]), 'luca@example.com'];
