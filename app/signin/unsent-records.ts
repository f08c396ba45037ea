import { show, write } from '../ground/page';
import { usersWithPendingWrites } from '../ground/pending-writes';

const STORAGE_KEY = 'zelu_left_behind';

const usersWithUnsentRecords = () => (localStorage.getItem(STORAGE_KEY) ?? '').split(' ').filter(Boolean);

/**
 * Remembers who has signed out here before all their records were sent. Only that user's next sign-in sends them, so
 * the sign-in card has to name them, or the records could wait for days.
 */
export function markUnsentRecords(email: string, isLeft: boolean) {
  const others = usersWithUnsentRecords().filter((one) => one !== email);
  localStorage.setItem(STORAGE_KEY, [...others, ...(isLeft ? [email] : [])].join(' '));
}

/** Shows on the sign-in card whose records still have to be sent, even if their sign-in has only expired. */
export function showUnsentRecords() {
  const people = new Set([...usersWithUnsentRecords(), ...usersWithPendingWrites()]);
  const names = [...people].map((email) => email.split('@')[0]);
  write('login-unsent-names', names.join(', '));
  show('login-unsent', names.length > 0);
}
