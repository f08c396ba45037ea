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

/** A table that only the staff open is not open. */
export class TableIsClosed extends Error {}

/**
 * The staff have closed the order that the guest saw: what is sent now would begin another one, with covers and seats that nobody
 * was shown, or come to that of the next guests.
 */
export class OrderIsOver extends Error {
  constructor(readonly order: string) {
    super();
  }
}

/** An earlier sending without an answer has arrived after all. What it brought may be in the cart once more. */
export class HasArrived extends Error {}

/** What has come to the order of the table. */
export type Stored = Pick<GuestOrder, 'added' | 'courses' | 'seats'> & { id: string };

/** One sending. Its name is drawn before it goes, so that it is known again when its answer was lost. */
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
  /** Whether a guest may open the table. */
  mayOpen: boolean;
  payment: string;
  /** Earlier attempts without an answer. */
  lost: Attempt[];
}

/** As long as the name of a sending can be. */
const LONGEST_NAME = 40;

const sendingsOf = (table?: Partial<TableRecord>) =>
  // Anybody may write it: what is odd there must not keep a table from ordering for ever, so it is not written back.
  asTexts(table?.invii).filter((name) => name.length <= LONGEST_NAME);

/** Which attempts have arrived, by the server's word. */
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
 * Stores what a guest orders: the dishes leave the stock, the order of the table grows, and its tickets are queued, or
 * nothing of it happens. Whatever the staff and other guests have changed up to this moment stays. Tells what has come to the
 * order.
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
    // Last of all: many sell at once, and whoever has read the menu before another sale has to read it again.
    const stored = (await read('config', 'comande_menu'))?.menu;
    const printers = printersFrom(printerTable);
    const menu = menuFrom(stored);
    const { cart, later = [] } = sending;
    // Of an order in parts nothing goes before there is enough for all of it.
    if (later.length) guestOrder({ ...sending, cart: [...cart, ...later], later: [] }, menu, now, open?.data);
    const { fields, added, courses, covers, seats } = guestOrder(sending, menu, now, open?.data);

    // Line by line: whoever asks for more than is left hears how much the lines before have left.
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

/** The open order of the table, as it stands. A table without a room has none that could be found again. */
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
