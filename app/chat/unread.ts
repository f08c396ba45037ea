import { isInFuture, storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { state } from '../ground/state';
import { chat, chatChanged } from './conversation-state';
import {
  followRecent,
  followRecentOfAll,
  type Place,
  type RecentMessages,
  readableSince,
} from './message-record';
import { isInSight, markAsRead, readUntil } from './read-marks';
import { followRooms } from './room-record';
import { isOffice, registry, seesAllStores, storeAtWork, storesOfOffice } from './stores-in-reach';
import { countUnread } from './unread-counts';

/* Listens for new messages, and counts the unread ones. */

const TWO_DAYS = 2 * 24 * 60 * 60 * 1000;

type Followed = Map<string, () => void>;

/** Functions that stop the listeners. `company` is for the company's messages and for the list of private chats. */
const company: Followed = new Map();
const stores: Followed = new Map();
const rooms: Followed = new Map();

const all = [company, stores, rooms];

export const unreadListeners = () => all.flatMap((followed) => [...followed.values()]);

/** Messages from before this time are not counted, in epoch ms. */
let since = 0;

/** Restarts the count of unread messages, for the chats that the user may read now. */
export function startGlobalChatListener() {
  const user = auth.currentUser;
  if (!user) return;
  if (!Array.isArray(state.CURRENT_USER_LOCALS)) state.CURRENT_USER_LOCALS = ['ALL'];
  stopCounting();
  chat.CHAT_UNREAD_COUNTS = {};
  since = +storeNow() - TWO_DAYS;

  if (state.CURRENT_USER_CHAT_GLOBAL !== false) company.set('GLOBAL', count('GLOBAL'));
  company.set(
    'PRIVATE',
    followRooms(user.email!, (found) => {
      chat.MY_PRIVATE_CHATS = found;
      const wanted = found.map(({ id }) => id);
      followOnly(wanted, rooms, (room) => count('PRIVATE', room));
      chatChanged();
    }),
  );
  countStores();
  if (isOffice()) registry.follow().catch(console.warn);
  chatChanged();
}

export function stopCounting() {
  for (const followed of all) followOnly([], followed);
}

/** Counts the unread messages in the user's current store and, for an office user, in all assigned stores. */
export function countStores() {
  if (company.size === 0) return;
  // If `since` is in the future, it was set while the clock was wrong. New messages would not be counted, so start
  // again.
  if (isInFuture(since)) return startGlobalChatListener();
  const inReach = [storeAtWork() ?? [], storesOfOffice().map(({ id }) => id)].flat();
  const left = Object.keys(chat.CHAT_UNREAD_COUNTS).filter(
    (place) => !['GLOBAL', 'PRIVATE', ...inReach].includes(place),
  );
  for (const store of left) delete chat.CHAT_UNREAD_COUNTS[store];
  if (left.length) chatChanged();
  // One listener for all stores: hundreds of listeners would block the device for up to ten seconds.
  if (seesAllStores()) {
    followOnly(['ALL'], stores, countAllStores);
    return countListed();
  }
  followOnly(inReach, stores, (store) => count(store));
}

// Runs when the list of stores is loaded, and whenever it changes.
registry.whenChanged(countStores);

/** Starts missing listeners and stops unwanted ones. Keeps the others: new ones would read the same messages again. */
function followOnly(wanted: string[], followed: Followed, start?: (name: string) => () => void) {
  for (const [name, stop] of followed) {
    if (wanted.includes(name)) continue;
    stop();
    followed.delete(name);
  }
  for (const name of wanted) if (!followed.has(name)) followed.set(name, start!(name));
}

/** Messages by store, before they are counted. Those of deleted stores are never counted: nobody could open them. */
const uncounted = new Map<string, RecentMessages>();

const countAllStores = () => {
  uncounted.clear();
  return followRecentOfAll(since, (changed) => {
    for (const [store, messages] of changed) uncounted.set(store, messages);
    countListed();
  });
};

function countListed() {
  const ready = storesOfOffice().filter(({ id }) => uncounted.has(id));
  for (const { id } of ready) {
    countMessages(id, { docs: uncounted.get(id)! }, auth.currentUser!);
    uncounted.delete(id);
  }
  if (ready.length) chatChanged();
}

const count = (place: Place, room?: string) =>
  followRecent(place, room, since, (found) => processUnreadMessages(place, found, auth.currentUser!, room));

/** Counts the unread messages of the company, a store or a private chat, and shows the number. */
export function processUnreadMessages(...counted: Parameters<typeof countMessages>) {
  countMessages(...counted);
  chatChanged();
}

function countMessages(
  place: Place,
  found: { docs: RecentMessages },
  user: { email: string | null },
  room?: string,
) {
  const messages = found.docs.map((message) => {
    const written = message.data();
    return { ...written, timestamp: readableSince(message.id, written) };
  });
  const counts = countUnread(messages, user.email ?? '', (channel) => readUntil(place, channel), room);
  const open = chat.currentChatChannel ?? '';
  if (counts[open] && chat.currentChatLocale === place && isInSight()) {
    markAsRead(place, open);
    delete counts[open];
  }
  chat.CHAT_UNREAD_COUNTS[place] = { ...chat.CHAT_UNREAD_COUNTS[place], ...counts };
}
