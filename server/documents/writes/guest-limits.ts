import type { Database } from '../../database';
import { rateLimiter } from '../../rate-limiter';
import { Refusal } from '../../refusal';
import type { Change, Lookup, Value } from '../model';
import { splitPath } from '../values/names';
import { sizeOf } from '../values/size';
import { isHarmless } from './guest-ticket';

/** With this many open orders in a store, guests cannot open more. Hardly any store has more tables. */
const MAX_ORDERS = 500;
/**
 * Limit for the printer tickets that guests send to a store, in bytes. After a day, the full amount is available again.
 */
const MAX_TICKET_BYTES = 50_000_000;
const DAY = 24 * 60 * 60_000;

/**
 * Returns a function that refuses too many changes by guests, and tickets that may not be printed. Anybody can order
 * without an account, even by script.
 */
export function openGuestLimits(database: Database, find: Lookup): (change: Change) => void {
  const ordersIn = database
    .prepare<[string], number>(
      'SELECT count(*) FROM documents WHERE collection = (SELECT id FROM collections WHERE path = ?)',
    )
    .pluck();
  // Limits the changes of each order and of each table record. Twenty guests may order together, each in two parts, and
  // order the next round soon after.
  const changesOfDocument = rateLimiter(100, 1_000);
  // Limits how often guests can change the orders of a store, and separately its table records. Many changes at once
  // are allowed, since a full restaurant may order at the same moment. After that, guests must be slower: an old tablet
  // can show only a few changes per second.
  const changesInStore = rateLimiter(MAX_ORDERS, 300);
  // Guests' orders reduce the stock in the store's menu. After many orders in a short time, only one a second can do
  // so: if the menu changed more often, staff could not order.
  const changesOfMenu = rateLimiter(300, 1_000);
  const ticketsOfStore = rateLimiter(MAX_TICKET_BYTES, DAY / MAX_TICKET_BYTES);

  function takesGuestOrders(store: string) {
    const { self_order_attivo, comande_spento } = find(`${store}/config/comande_prefs`)?.fields ?? {};
    return isTrue(self_order_attivo) && !isTrue(comande_spento);
  }

  function isWithinRate(path: string): boolean {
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
    if (kind === 'comande_attive') return Boolean(before) || ordersIn.get(collection)! < MAX_ORDERS;
    if (kind !== 'spooler_stampe' || !after) return true;
    // Check the content of tickets here: the access rules check only their printer, to save expressions.
    return takesGuestOrders(store) && isHarmless(after) && ticketsOfStore.take(store, sizeOf(after));
  }

  return (change) => {
    if (!hasRoom(change))
      throw new Refusal('PERMISSION_DENIED', 'There are too many orders of guests here already.');
    // After this error, guests' pages retry by themselves.
    if (!isWithinRate(change.path))
      throw new Refusal('RESOURCE_EXHAUSTED', 'Guests have just changed this too often.');
  };
}

const isTrue = (value: Value | undefined) =>
  value !== undefined && 'booleanValue' in value && value.booleanValue;
