import { counterparts } from '../../ordering/lines';
import type { OpenOrder, Order, OrderLine } from '../../ordering/order';
import { isTakeaway, tableKey } from '../../ordering/order';
import { COMANDE_ATTIVE_MAP, openOrder } from '../order-record';
import { rememberTakeaway } from './takeaway-values';

/** The order that somebody takes at the moment, by its given names. There is one at a time on the whole page. */
export const entry = {
  /** A copy of the stored lines with what has been changed since the dialog was opened. */
  CARRELLO_COMANDA: [] as OrderLine[],
  /** Room and table stay after the dialog has closed. */
  SALA_ATTUALE: null as string | null,
  TAVOLO_ATTUALE: null as string | null,
  COPERTI_ATTUALI: 1,
  CATEGORIA_POS_ATTIVA: 0,
  /** None while nothing has been sent. */
  ID_COMANDA_ATTUALE: null as string | null,
  /** The lines that may be left without a question. */
  CARRELLO_ORIGINALE_JSON: '',
  TIMER_MODALE_INTERVAL: undefined as ReturnType<typeof setInterval> | undefined,
  /** Seats chosen here for each formula, and the order that they were chosen for. */
  AYCE_POS_POSTI: {} as Record<string, number>,
  _AYCE_POS_SESSION_KEY: '',
};

/** What was stored when the dialog was opened. Only what has been changed since then is sent. */
export let opened: Pick<Order, 'carrello' | 'coperti'> = { carrello: [], coperti: 1 };

/**
 * Numbers what is sent. What got no answer keeps its number for as long as the dialog is open, so that it counts once;
 * what is sent after that, or for another table, is something else.
 */
export let sendingNumber = 0;
export const numberAnew = () => void sendingNumber++;

/** The order that was open here has been closed: whoever sits at the table now are other guests. */
export let isLeftOver = false;

/** Who gets the stored order that was opened. */
let customer: Partial<Order> | undefined;

/** Begins with a table or a customer: with a copy of the stored order, where there is one. */
export function beginEntry(
  { sala, tavolo }: Pick<Order, 'sala' | 'tavolo'>,
  covers: number,
  order?: OpenOrder,
) {
  const carrello = order?.carrello ?? [];
  Object.assign(entry, {
    CARRELLO_COMANDA: structuredClone(carrello),
    SALA_ATTUALE: sala,
    TAVOLO_ATTUALE: tavolo,
    COPERTI_ATTUALI: covers,
    ID_COMANDA_ATTUALE: order?.id ?? null,
    AYCE_POS_POSTI: {},
  });
  opened = { carrello, coperti: covers };
  isLeftOver = false;
  customer = order && { ...order, stato_pagamento: undefined };
  numberAnew();
  leaveWithoutQuestion();
}

/** Compares from now on with what has just been stored. */
export const compareWith = (stored: typeof opened) => {
  opened = stored;
};

/** Goes on with what has not been sent, as a new order: the stored one is closed. */
export function beginAnew() {
  const before = counterparts(entry.CARRELLO_COMANDA, opened.carrello);
  // A dish that is only to be made otherwise, or with another course, was served and paid with the closed order.
  const served = new Map<string, number>();
  const change = (dish: string, by: number) => served.set(dish, (served.get(dish) ?? 0) + by);
  for (const { id, qty } of opened.carrello) change(id, qty);
  for (const [position, known] of before.entries())
    if (known) change(known.id, -Math.min(known.qty, entry.CARRELLO_COMANDA[position]!.qty));
  entry.CARRELLO_COMANDA = entry.CARRELLO_COMANDA.map((line, position) => {
    const more = Math.max(0, line.qty - (before[position]?.qty ?? 0));
    const old = Math.min(more, served.get(line.id) ?? 0);
    change(line.id, -old);
    return { ...line, qty: more - old };
  }).filter(({ qty }) => qty > 0);
  entry.ID_COMANDA_ATTUALE = null;
  isLeftOver = true;
  // The covers were on the bill that is closed: nobody pays them again for a last coffee. Others were entered for new guests.
  if (opened.carrello.length && entry.COPERTI_ATTUALI === opened.coperti) entry.COPERTI_ATTUALI = 0;
  opened = { carrello: [], coperti: entry.COPERTI_ATTUALI };
  if (customer && isTakeawayEntry()) rememberTakeaway(customer);
  entryChanged();
}

/** Lets the dialog close without a question, with its lines as they are now. */
export function leaveWithoutQuestion() {
  entry.CARRELLO_ORIGINALE_JSON = JSON.stringify(entry.CARRELLO_COMANDA);
}

export const hasUnsentLines = () =>
  JSON.stringify(entry.CARRELLO_COMANDA) !== (entry.CARRELLO_ORIGINALE_JSON || '[]');

/** For each line the one that it was when the dialog was opened. At another price it is still to be sent. */
export const linesAsOpened = () =>
  counterparts(entry.CARRELLO_COMANDA, opened.carrello).map((line, position) =>
    Object.is(line?.prezzo, entry.CARRELLO_COMANDA[position]!.prezzo) ? line : undefined,
  );

/** How many portions of each line have not been sent: all of one that is to be made otherwise. */
export function unsentPortions() {
  const before = linesAsOpened();
  return entry.CARRELLO_COMANDA.map(({ qty }, position) => Math.max(0, qty - (before[position]?.qty ?? 0)));
}

export const tableOfEntry = () => ({ sala: entry.SALA_ATTUALE ?? '', tavolo: entry.TAVOLO_ATTUALE ?? '' });

export const isTakeawayEntry = () => isTakeaway(tableOfEntry());

/** The order as the server has it. A table's may have come from a guest since the dialog was opened. */
export const storedOrder = (): OpenOrder | undefined =>
  entry.ID_COMANDA_ATTUALE ? openOrder(entry.ID_COMANDA_ATTUALE) : isLeftOver ? undefined : orderAtTable();

export const orderAtTable = (): OpenOrder | undefined =>
  isTakeawayEntry() ? undefined : COMANDE_ATTIVE_MAP.value[tableKey(tableOfEntry())];

const columns: ((added?: OrderLine) => void)[] = [];

/** Draws part of the dialog anew whenever its order has changed. */
export const whenEntryChanges = (draw: (added?: OrderLine) => void) => void columns.push(draw);

/** The line that is new since there were these, or is to be made otherwise. */
export const changedSince = (before: OrderLine[]) =>
  entry.CARRELLO_COMANDA.findLast((line) => !before.includes(line));

/** Whoever changes the lines, the covers or the seats says so, and which line is to be seen for that. */
export function entryChanged(added?: OrderLine) {
  for (const draw of columns) draw(added);
}
