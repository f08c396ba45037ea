import { counterparts } from '../../ordering/lines';
import type { OpenOrder, Order, OrderLine } from '../../ordering/order';
import { isTakeaway, tableKey } from '../../ordering/order';
import { COMANDE_ATTIVE_MAP, openOrder } from '../order-record';
import { rememberTakeaway } from './takeaway-values';

/** The order in the open dialog. Each field is also a global variable. */
export const entry = {
  /** A copy of the stored order lines, with the changes made in the dialog. */
  CARRELLO_COMANDA: [] as OrderLine[],
  /** Dining room and table stay set after the dialog closes. */
  SALA_ATTUALE: null as string | null,
  TAVOLO_ATTUALE: null as string | null,
  COPERTI_ATTUALI: 1,
  CATEGORIA_POS_ATTIVA: 0,
  /** ID of the stored order, or `null` until the order is sent. */
  ID_COMANDA_ATTUALE: null as string | null,
  /** The order lines when the dialog was opened, as JSON text. Closing the dialog asks first if they have changed. */
  CARRELLO_ORIGINALE_JSON: '',
  TIMER_MODALE_INTERVAL: undefined as ReturnType<typeof setInterval> | undefined,
  /** `AYCE_POS_POSTI`: seats chosen here, by formula. `_AYCE_POS_SESSION_KEY`: the order that they were chosen for. */
  AYCE_POS_POSTI: {} as Record<string, number>,
  _AYCE_POS_SESSION_KEY: '',
};

/** The order as it was when the dialog opened it or last sent it. Only differences from it are sent. */
export let opened: Pick<Order, 'carrello' | 'coperti'> = { carrello: [], coperti: 1 };

/** The number of the next submission. Repeated attempts keep it, so that the server stores the order only once. */
export let submissionNumber = 0;
export const renewSubmissionNumber = () => void submissionNumber++;

/** Whether a colleague has closed the order that the dialog shows: the table may have new guests. */
export let isClosedElsewhere = false;

/** Customer data of the opened takeaway. */
let customer: Partial<Order> | undefined;

/** Begins to take an order for a table or a takeaway, with a copy of its stored order, if any. */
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
  isClosedElsewhere = false;
  customer = order && { ...order, stato_pagamento: undefined };
  renewSubmissionNumber();
  allowClosing();
}

/** Only differences from `stored` are sent from now on. */
export const compareWith = (stored: typeof opened) => {
  opened = stored;
};

/** Turns the unsent dishes into a new order, after a colleague has closed the stored one. */
export function continueAsNewOrder() {
  const before = counterparts(entry.CARRELLO_COMANDA, opened.carrello);
  // A dish whose note or course was changed is not new: it belongs to the closed order.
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
  isClosedElsewhere = true;
  // Do not charge the same guests a second cover charge. If the number of guests has changed, they count as new guests.
  if (opened.carrello.length && entry.COPERTI_ATTUALI === opened.coperti) entry.COPERTI_ATTUALI = 0;
  opened = { carrello: [], coperti: entry.COPERTI_ATTUALI };
  if (customer && isTakeawayEntry()) rememberTakeaway(customer);
  entryChanged();
}

/** From now on, `hasUnsentLines` only reports later changes. */
export function allowClosing() {
  entry.CARRELLO_ORIGINALE_JSON = JSON.stringify(entry.CARRELLO_COMANDA);
}

export const hasUnsentLines = () =>
  JSON.stringify(entry.CARRELLO_COMANDA) !== (entry.CARRELLO_ORIGINALE_JSON || '[]');

/**
 * Each order line as it was opened or last sent, or `undefined` if it is new. A line with another note or price counts
 * as new.
 */
export const linesAsOpened = () =>
  counterparts(entry.CARRELLO_COMANDA, opened.carrello).map((line, position) =>
    Object.is(line?.prezzo, entry.CARRELLO_COMANDA[position]!.prezzo) ? line : undefined,
  );

/** How many portions of each order line are unsent. */
export function unsentPortions() {
  const before = linesAsOpened();
  return entry.CARRELLO_COMANDA.map(({ qty }, position) => Math.max(0, qty - (before[position]?.qty ?? 0)));
}

export const tableOfEntry = () => ({ sala: entry.SALA_ATTUALE ?? '', tavolo: entry.TAVOLO_ATTUALE ?? '' });

export const isTakeawayEntry = () => isTakeaway(tableOfEntry());

/**
 * The stored order, as far as this device knows. At a table, a guest or a colleague may have created it since the
 * dialog was opened.
 */
export const storedOrder = (): OpenOrder | undefined =>
  entry.ID_COMANDA_ATTUALE
    ? openOrder(entry.ID_COMANDA_ATTUALE)
    : isClosedElsewhere
      ? undefined
      : orderAtTable();

export const orderAtTable = (): OpenOrder | undefined =>
  isTakeawayEntry() ? undefined : COMANDE_ATTIVE_MAP.value[tableKey(tableOfEntry())];

const renderers: ((added?: OrderLine) => void)[] = [];

/** Registers a function that redraws part of the dialog. */
export const whenEntryChanges = (draw: (added?: OrderLine) => void) => void renderers.push(draw);

/** The last order line that is new or changed compared with `before`. */
export const changedSince = (before: OrderLine[]) =>
  entry.CARRELLO_COMANDA.findLast((line) => !before.includes(line));

/**
 * Call this after changing order lines, formula seats or the number of guests. `added` is the order line to scroll to.
 */
export function entryChanged(added?: OrderLine) {
  for (const draw of renderers) draw(added);
}
