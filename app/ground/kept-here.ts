import { storeNow } from './clock';
import { isInMemory } from './full-device';
import { auth } from './project';

/*
 * Who has saved records on this device that wait for their answer, and since when. Only their own sign-in sends them, and it
 * can end at any time: with a new password, or by a backup that does not know it yet.
 */

const MARK = 'zelu_kept_here ';

const own = () => MARK + auth.currentUser?.email;

/** Since when records of this user have waited here, in epoch milliseconds; 0 where none do. */
export const keptSince = () => Number(localStorage.getItem(own()));

export function noteKept() {
  if (!keptSince()) localStorage.setItem(own(), String(+storeNow()));
}

/** Whoever works in memory knows nothing of them. */
export const forgetKept = () => isInMemory() || localStorage.removeItem(own());

/** The e-mail addresses of all whose records wait here. Earlier releases have noted their accounts by other names. */
export const whoseAreKept = () =>
  Object.keys(localStorage)
    .filter((key) => key.startsWith(MARK) && key.includes('@'))
    .map((key) => key.slice(MARK.length));
