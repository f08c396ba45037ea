import { show, write } from '../ground/page';
import { usersWithPendingWrites } from '../ground/pending-writes';

const STORAGE_KEY = 'zelu_left_behind';

const usersWithUnsentRecords = () => (localStorage.getItem(STORAGE_KEY) ?? '').split(' ').filter(Boolean);

/**
 * Remembers whether a user leaves unsent records on this device. The sign-in card shows the user's name, since only
 * their next sign-in sends the records.
 */
export function markUnsentRecords(email: string, isLeft: boolean) {
  const others = usersWithUnsentRecords().filter((one) => one !== email);
  localStorage.setItem(STORAGE_KEY, [...others, ...(isLeft ? [email] : [])].join(' '));
}

/**
 * Shows on the sign-in card which users still have unsent records. Some of them may not have signed out themselves: a
 * new password, for instance, also ends a session.
 */
export function showUnsentRecords() {
  const people = new Set([...usersWithUnsentRecords(), ...usersWithPendingWrites()]);
  const names = [...people].map((email) => email.split('@')[0]);
  write('login-unsent-names', names.join(', '));
  show('login-unsent', names.length > 0);
}
