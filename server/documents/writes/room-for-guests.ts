import { rateLimiter } from '../../allowance';
import type { Database } from '../../database';
import { Refusal } from '../../refusal';
import type { Change, Lookup, Value } from '../model';
import { splitPath } from '../values/names';
import { sizeOf } from '../values/size';
import { isHarmless } from './guest-ticket';

/** In one store. No floor has more tables. */
const MOST_ORDERS = 500;
/** Of tickets, in one store and day. */
const MOST_BYTES = 50_000_000;
const DAY = 24 * 60 * 60_000;

/**
 * Anybody can order without an account, as often as a script likes. Returns what refuses a change of a guest that the staff's
 * devices have no room for, or that comes too soon after the last ones. The staff are never bounded.
 */
export function openRoomForGuests(database: Database, find: Lookup): (change: Change) => void {
  const ordersIn = database
    .prepare<[string], number>(
      'SELECT count(*) FROM documents WHERE collection = (SELECT id FROM collections WHERE path = ?)',
    )
    .pluck();
  // Twenty guests who order together send two parts each, and the next round soon after.
  const changesOfDocument = rateLimiter(100, 1_000);
  // Of its orders, and of the records of its tables. A slow tablet shows five changes in a second; a full house orders at once.
  const changesInStore = rateLimiter(MOST_ORDERS, 300);
  // No waiter can send an order while the menu changes several times a second: a full house sells less than one counted dish
  // in that time.
  const changesOfMenu = rateLimiter(300, 1_000);
  const ticketsOfStore = rateLimiter(MOST_BYTES, DAY / MOST_BYTES);

  function takesGuestOrders(store: string) {
    const { self_order_attivo, comande_spento } = find(`${store}/config/comande_prefs`)?.fields ?? {};
    return isTrue(self_order_attivo) && !isTrue(comande_spento);
  }

  function isInTime(path: string): boolean {
    const [collection] = splitPath(path);
    switch (splitPath(collection)[1]) {
      case 'config':
        return changesOfMenu.take(path);
      case 'comande_attive':
      case 'tavoli_aperti':
        return changesOfDocument.take(path) && changesInStore.take(collection);
    }
    return true;
  }

  function hasRoom({ path, before, after }: Change): boolean {
    const [collection] = splitPath(path);
    const [store, kind] = splitPath(collection);
    if (kind === 'comande_attive') return Boolean(before) || ordersIn.get(collection)! < MOST_ORDERS;
    if (kind !== 'spooler_stampe' || !after) return true;
    // For each of many tickets the rules cannot afford to ask.
    return takesGuestOrders(store) && isHarmless(after) && ticketsOfStore.take(store, sizeOf(after));
  }

  return (change) => {
    if (!hasRoom(change))
      throw new Refusal('PERMISSION_DENIED', 'There are too many orders of guests here already.');
    // Their pages try again by themselves.
    if (!isInTime(change.path))
      throw new Refusal('RESOURCE_EXHAUSTED', 'Guests have just changed this too often.');
  };
}

const isTrue = (value: Value | undefined) =>
  value !== undefined && 'booleanValue' in value && value.booleanValue;
