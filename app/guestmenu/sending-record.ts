import { doc, type Firestore, type Transaction } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import type { Settings } from '../ground/settings';
import { asList, asTexts } from '../ground/stored';
import { changeAsVisitor } from '../ground/visitor';
import { type Category, menuFrom, sell } from '../ordering/menu';
import { type OrderLine, orderFrom, tableKey, tableRecordName } from '../ordering/order';
import { printersFrom } from '../ordering/tickets';
import type { TableRecord } from '../orders/order-record';
import { reader } from './connection';
import { type GuestOrder, type GuestSending, guestOrder } from './guest-order';
import { isOpen } from './opening-record';
import { ticketsOf } from './tickets';

/** Thrown if the staff have not opened the table yet. */
export class TableIsClosed extends Error {}

/** Thrown if the order that the guest saw is no longer open: the dishes could end up on the next guests' bill. */
export class OrderIsOver extends Error {
  constructor(readonly order: string) {
    super();
  }
}

/**
 * Thrown if the server has received an earlier attempt to send dishes, but its answer was lost. These dishes may still
 * be in the cart.
 */
export class HasArrived extends Error {}

/** What an attempt to send dishes has added to the table's order. */
export type Stored = Pick<GuestOrder, 'added' | 'courses' | 'seats'> & { id: string };

/** One attempt to send dishes. Its ID is set before sending, to recognise it if the answer is lost. */
export interface Attempt {
  id: string;
  cart: OrderLine[];
  stored?: Stored;
}

interface Place {
  store: string;
  company: string;
  /** The open order that the phone knows of, if any. */
  known?: string;
  /** Whether a guest may open the table, without a waiter. */
  mayOpen: boolean;
  payment: string;
  /** Earlier attempts to send dishes that got no answer. */
  lost: Attempt[];
}

/** Maximum length of the ID of an attempt to send dishes. */
const MAX_ID_LENGTH = 40;

const sendingsOf = (table?: Partial<TableRecord>) =>
  // Anybody can write `invii`, the IDs of the received attempts. Drop IDs that are too long: with them, the access
  // rules would refuse all later orders of the table.
  asTexts(table?.invii).filter((name) => name.length <= MAX_ID_LENGTH);

/** Asks the server which attempts to send dishes have arrived, and returns these attempts. */
export async function arrivedOf(
  attempts: Attempt[],
  store: string,
  table: Pick<GuestSending, 'sala' | 'tavolo'>,
) {
  const sent = sendingsOf(
    await reader.document(`anagrafica_locali/${store}/tavoli_aperti/${tableRecordName(table)}`),
  );
  return attempts.filter(({ id }) => sent.includes(id));
}

/**
 * Saves a guest's order in one transaction: reduces the stock, extends the table's order and queues the tickets.
 * Changes by the staff and other guests stay. Returns what was added.
 */
export function sendGuestOrder(settings: Settings, sending: GuestSending, attempt: Attempt, place: Place) {
  const now = +storeNow();
  return changeAsVisitor(settings, async (transaction, db): Promise<Stored> => {
    const at = (...names: string[]) => doc(db, 'anagrafica_locali', place.store, ...names);
    const read = async (...names: string[]) => (await transaction.get(at(...names))).data();

    const [table, printerTable] = (await Promise.all([
      read('tavoli_aperti', tableRecordName(sending)),
      read('config', 'stampanti'),
    ])) as [TableRecord | undefined, object | undefined];
    const sent = sendingsOf(table);
    if (attempt.stored && sent.includes(attempt.id)) return attempt.stored;
    if (place.lost.some(({ id }) => sent.includes(id))) throw new HasArrived();

    const open = await openOrder(transaction, db, sending, place, table?.comanda);
    if (sending.sala && place.known && open?.id !== place.known) throw new OrderIsOver(place.known);
    if (!open && !place.mayOpen) throw new TableIsClosed();
    // Read the menu last, since sales change it often: each change before the commit restarts the transaction.
    const stored = (await read('config', 'comande_menu'))?.menu;
    const printers = printersFrom(printerTable);
    const menu = menuFrom(stored);
    const { cart, later = [] } = sending;
    // Send the first part only if the whole order can be accepted.
    if (later.length) guestOrder({ ...sending, cart: [...cart, ...later], later: [] }, menu, now, open?.data);
    const { fields, added, courses, covers, seats } = guestOrder(sending, menu, now, open?.data);

    // Subtract the portions line by line: if the stock is too small, the error names the portions left for that line.
    const before = asList(stored) as Category[];
    const sellAll = (lines: OrderLine[], menu: Category[]) =>
      lines.reduce((left, { id, qty }) => sell(left, new Map([[id, qty]])), menu);
    const left = sellAll(cart, before);
    sellAll(later, left);
    if (left !== before) transaction.update(at('config', 'comande_menu'), { menu: left });

    const order = open ? at('comande_attive', open.id) : at('comande_attive', attempt.id);
    if (open) transaction.update(order, { ...fields });
    else transaction.set(order, fields);
    transaction.set(at('tavoli_aperti', tableRecordName(sending)), {
      comanda: order.id,
      invii: [...sent.slice(-19), attempt.id],
    });
    const all = orderFrom(fields).carrello;
    const tickets = ticketsOf(
      { ...sending, ...place, coperti: covers, added, all, now, goesOn: later.length > 0 },
      printers,
      menu,
    );
    for (const [number, { place: printer, ticket }] of tickets.entries())
      transaction.set(at('spooler_stampe', `${attempt.id}${number}-${printer}`), ticket);

    attempt.stored = { id: order.id, added, courses, seats };
    return attempt.stored;
  });
}

/**
 * Returns the table's open order, as stored. Returns nothing if the QR code does not name the dining room: another
 * dining room may have a table with the same name.
 */
async function openOrder(
  transaction: Transaction,
  db: Firestore,
  table: GuestSending,
  { store, known }: Place,
  named?: string,
): Promise<{ id: string; data: Record<string, unknown> } | undefined> {
  if (!table.sala) return;
  for (const id of new Set([known, named])) {
    const found = id && (await transaction.get(doc(db, 'anagrafica_locali', store, 'comande_attive', id)));
    const data = found ? found.data() : undefined;
    const order = data && orderFrom(data);
    if (order && isOpen(order) && tableKey(order) === tableKey(table)) return { id: id!, data: data! };
  }
}
