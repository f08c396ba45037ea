import { show, write } from '../ground/page';
import { usersWithPendingWrites } from '../ground/pending-writes';

const KEPT = 'zelu_left_behind';

const whoLeftRecords = () => (localStorage.getItem(KEPT) ?? '').split(' ').filter(Boolean);

/**
 * Remembers who has signed out here before all their records had left. Only their own sign-in sends these, so whoever
 * comes next has to know, or the records would lie here unseen for days.
 */
export function noteLeftRecords(email: string, isLeft: boolean) {
  const others = whoLeftRecords().filter((one) => one !== email);
  localStorage.setItem(KEPT, [...others, ...(isLeft ? [email] : [])].join(' '));
}

/** Says on the sign-in card whose records still wait on this device, also where nobody has signed out: a sign-in may end. */
export function tellOfLeftRecords() {
  const people = new Set([...whoLeftRecords(), ...usersWithPendingWrites()]);
  const names = [...people].map((email) => email.split('@')[0]);
  write('login-unsent-names', names.join(', '));
  show('login-unsent', names.length > 0);
}
