import { storeNow } from './clock';
import { isInMemory } from './full-device';
import { auth } from './project';

/*
 * Remembers which users have pending writes on this device, and since when. The package sends them only while their
 * user is signed in, and a new password or a restored backup can sign the user out at any time.
 */

const KEY_PREFIX = 'zelu_kept_here ';

const ownKey = () => KEY_PREFIX + auth.currentUser?.email;

/** When the first pending write of this user was saved, in epoch ms; 0 if there is none. */
export const pendingSince = () => Number(localStorage.getItem(ownKey()));

export function setPendingMark() {
  if (!pendingSince()) localStorage.setItem(ownKey(), String(+storeNow()));
}

/**
 * Removes the mark for this user's pending writes. A page without a cache cannot see whether some are left, so it keeps
 * the mark.
 */
export const clearPendingMark = () => isInMemory() || localStorage.removeItem(ownKey());

/**
 * Returns the e-mail addresses of all users who have pending writes on this device. Skips entries of earlier releases,
 * which contain no address.
 */
export const usersWithPendingWrites = () =>
  Object.keys(localStorage)
    .filter((key) => key.startsWith(KEY_PREFIX) && key.includes('@'))
    .map((key) => key.slice(KEY_PREFIX.length));
