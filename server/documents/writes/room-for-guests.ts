import { isDeepStrictEqual } from 'node:util';
import { allowance } from '../../allowance';
import type { Database } from '../../database';
import { Refusal } from '../../refusal';
import type { Change, Lookup, Micros, StoredDocument } from '../model';
import { LARGEST_OF_STRANGERS, LARGEST_RESULT } from '../storage/gathering';
import { type DocumentRow, toDocument } from '../storage/rows';
import { splitPath } from '../values/names';
import { isHarmless } from './guest-ticket';
import { nameIn, tableName, tablesIn } from './table-plan';

// Anybody can order without an account. The staff follow all orders of their store, and guests those of their table: so
// what is there at one time has to fit into these answers, however fast it came. Half of each is left to the staff. And it
// has to fit on the map and the kitchen's board, where somebody looks for the next real dish.

const MOST_IN_STORE = LARGEST_RESULT / 2;
const MOST_AT_TABLE = LARGEST_OF_STRANGERS / 2;

/** Whoever sits down later adds to the order that is open there. */
const MOST_ORDERS_AT_TABLE = 3;
/** At tables that the store's plan does not show: their codes may be older than it. */
const MOST_ORDERS_ELSEWHERE = 30;
/** Where nobody has drawn a plan. No floor has more tables. */
const MOST_ORDERS_WITHOUT_PLAN = 500;
/** An order has one table, and another after it was moved. */
const MOST_TABLES_OF_ORDER = 3;

/** Dishes of all open orders: with several times as many, the kitchen's board would stand still. A full house has 2,000. */
const MOST_LINES = 10_000;

const HOUR = 60 * 60 * 1_000_000;
/** What no printer has fetched for so long, nobody waits for: a store that prints otherwise must not fill up. */
const TICKETS_COUNT = 24 * HOUR;

const BOUNDED = /^(anagrafica_locali\/[^/]+)\/(comande_attive|spooler_stampe|tavoli_aperti)$/;
/** What a guest writes to call the waiter. The rules keep it short, so it is always possible. */
const CALL = ['richiesta_cliente', 'timestamp_modifica'];

const MENU = /^anagrafica_locali\/[^/]+\/config\/comande_menu$/;

/** What lies in one collection. */
interface Tally {
  counted: Micros;
  /** Older documents are not among it. */
  from: Micros;
  size: number;
  /** The lines of all orders. */
  lines: number;
  /** Orders by their table, records of tables by the order that they name. */
  groups: Map<string, { documents: number; size: number }>;
}

export function openRoomForGuests(database: Database, find: Lookup) {
  const documentsSince = database.prepare<[string, Micros], DocumentRow>(
    'SELECT * FROM documents WHERE collection = (SELECT id FROM collections WHERE path = ?) AND updated >= ?',
  );
  /** Of the stores where guests have ordered since the start. */
  const tallies = new Map<string, Tally>();
  // Every change goes to all devices of the staff. One phone that calls the waiter hundreds of times a second would have them
  // see a new order minutes later. A full table needs a few calls a minute. Twenty guests who order together send two parts
  // each, and the next round soon after. And no waiter can send an order while the menu changes several times a second: a
  // full house sells less than one counted dish in that time.
  const callsOfOrder = allowance(30, 5_000);
  const sendingsOfOrder = allowance(100, 1_000);
  const changesOfMenu = allowance(300, 1_000);
  // A hundred invented orders that call by turns are as bad as one: a slow tablet shows five changes in a second. Two hundred
  // guests who order every ten minutes come to less than one.
  const changesInStore = allowance(200, 300);

  function isInTime({ path, before, after }: Change): boolean {
    if (MENU.test(path)) return changesOfMenu.take(path);
    const [collection] = splitPath(path);
    // Each order that begins at a table reads its record, the staff's too: it fails where the record has changed meanwhile.
    if (kindOf(collection) === 'tavoli_aperti') return sendingsOfOrder.take(path);
    if (!before || kindOf(collection) !== 'comande_attive') return true;
    const changesOfOrder = linesOf(after) > linesOf(before) ? sendingsOfOrder : callsOfOrder;
    return changesOfOrder.take(path) && changesInStore.take(collection);
  }

  function count(collection: string, now: Micros): void {
    const known = tallies.get(collection);
    const isOfTickets = kindOf(collection) === 'spooler_stampe';
    if (known && !(isOfTickets && known.counted < now - HOUR)) return;
    const from = isOfTickets ? now - TICKETS_COUNT : 0;
    const tally: Tally = { counted: now, from, size: 0, lines: 0, groups: new Map() };
    for (const row of documentsSince.iterate(collection, from)) add(tally, toDocument(row), 1);
    tallies.set(collection, tally);
  }

  function note({ path, before, after }: Change): void {
    const tally = tallies.get(splitPath(path)[0]);
    if (tally && before) add(tally, before, -1);
    if (tally && after) add(tally, after, 1);
  }

  function hasRoom({ path, before, after }: Change): boolean {
    if (!after) return true;
    const [collection, id] = splitPath(path);
    const [, store, kind] = BOUNDED.exec(collection)!;
    const tally = tallies.get(collection)!;
    const group = tally.groups.get(groupOf(after))!;
    if (kind === 'tavoli_aperti')
      return (
        group.documents <= MOST_TABLES_OF_ORDER ||
        (!!before && groupOf(before) === groupOf(after)) ||
        // Whoever has named an order for other tables must not close its own.
        [...tablesOf(store!)].some((table) => encodeURIComponent(table) === id)
      );
    // For each of many tickets the rules cannot afford to ask.
    if (kind === 'spooler_stampe')
      return tally.size <= MOST_IN_STORE && takesGuestOrders(store!) && isHarmless(after);
    if (!before && !hasPlace(store!, tally, after)) return false;
    if (tally.lines > MOST_LINES && linesOf(after) > linesOf(before)) return false;
    if (before && (sizeOf(after) <= sizeOf(before) || isCall(before, after))) return true;
    return tally.size <= MOST_IN_STORE && group.size <= MOST_AT_TABLE;
  }

  const tablesOf = (store: string) => tablesIn(find(`${store}/config/comande_sale`)?.fields.sale);

  const takesGuestOrders = (store: string) =>
    isDeepStrictEqual(find(`${store}/config/comande_prefs`)?.fields.self_order_attivo, {
      booleanValue: true,
    }) && !find(`${store}/config/comande_prefs`)?.fields.comande_spento;

  function hasPlace(store: string, { groups }: Tally, order: StoredDocument): boolean {
    const table = groupOf(order);
    // Without a room an order cannot be found again, and everybody there opens another.
    if (nameIn(order.fields.sala) && groups.get(table)!.documents > MOST_ORDERS_AT_TABLE) return false;
    const planned = tablesOf(store);
    if (planned.has(table)) return true;
    let elsewhere = 0;
    for (const [name, { documents }] of groups)
      if (!planned.has(name) && !name.startsWith(TAKEAWAY)) elsewhere += documents;
    return elsewhere <= (planned.size ? MOST_ORDERS_ELSEWHERE : MOST_ORDERS_WITHOUT_PLAN);
  }

  return {
    /** Counts what is about to be saved, and refuses what guests have no room for. */
    take(changes: Change[], isOfGuest: boolean, now: Micros): void {
      // Their pages try again by themselves.
      if (isOfGuest && !changes.every(isInTime))
        throw new Refusal('RESOURCE_EXHAUSTED', 'Guests have just changed this too often.');
      const bounded = changes.filter(({ path }) => BOUNDED.test(splitPath(path)[0]));
      if (isOfGuest) for (const { path } of bounded) count(splitPath(path)[0], now);
      bounded.forEach(note);
      if (!isOfGuest || bounded.every(hasRoom)) return;
      for (const { path, before, after } of bounded) note({ path, before: after, after: before });
      throw new Refusal('PERMISSION_DENIED', 'There are too many orders of guests here already.');
    },

    /** After a failure nobody knows what has been saved. */
    forget: () => tallies.clear(),
  };
}

const kindOf = (collection: string) => splitPath(collection)[1];

function add(tally: Tally, document: StoredDocument, sign: 1 | -1): void {
  if (document.updateTime < tally.from) return;
  const size = sign * sizeOf(document);
  tally.size += size;
  tally.lines += sign * linesOf(document);
  const name = groupOf(document);
  const group = tally.groups.get(name) ?? { documents: 0, size: 0 };
  group.documents += sign;
  group.size += size;
  if (group.documents) tally.groups.set(name, group);
  else tally.groups.delete(name);
}

function linesOf(order: StoredDocument | undefined): number {
  const lines = order?.fields.carrello;
  return lines && 'arrayValue' in lines ? (lines.arrayValue.values?.length ?? 0) : 0;
}

/** As answers are measured: by its stored text. */
function sizeOf(document: StoredDocument): number {
  document.text ??= JSON.stringify(document.fields);
  return document.text.length;
}

function isCall({ fields: before }: StoredDocument, { fields: after }: StoredDocument): boolean {
  const names = new Set([...Object.keys(before), ...Object.keys(after)]);
  return [...names].every((name) => CALL.includes(name) || isDeepStrictEqual(before[name], after[name]));
}

const TAKEAWAY = tableName({ stringValue: 'ASPORTO' });

const groupOf = ({ fields: { comanda, sala, tavolo } }: StoredDocument) =>
  comanda ? nameIn(comanda) : tableName(sala, tavolo);
