/** The accounts of a fresh installation, and the password of every account in the tests. */
export const ACCOUNTS = { technician: 'tech@example.com', manager: 'manager@example.com' };
export const PASSWORD = 'correct horse battery';
