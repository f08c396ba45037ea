import { inOrder } from '../../ground/text-order';
import { type Category, stationOf } from '../../ordering/menu';
import { type OpenOrder, type Order, progressOf } from '../../ordering/order';
import { calendarDay, dayAndMonthText } from '../../shell/dates';
import { isOfLaterDay } from '../expected-day';

/** Takeaways and deliveries: either the open ones, or those in the trash. */
export const takeaways = (orders: OpenOrder[], areBinned = false) =>
  orders.filter(
    ({ tipo_ordine, cestinato }) => tipo_ordine === 'asporto' && Boolean(cestinato) === areBinned,
  );

/** Orders for the same hour or day. */
export interface Group {
  key: string;
  orders: OpenOrder[];
}

/** Heading for orders with no time. */
export const NO_TIME = 'Senza Orario';

/** Sorts orders without a time after the others. */
const LAST = 'last';

const isScheduled = ({ data_ritiro = '', orario_ritiro }: Order, today: string, businessDay: string) =>
  isOfLaterDay(data_ritiro, orario_ritiro, today, businessDay);

/**
 * Today's orders by hour, then those after midnight that belong to the same evening. Includes orders of earlier days
 * that were never picked up.
 */
export const byHour = (orders: OpenOrder[], today = calendarDay(), businessDay = today): Group[] =>
  grouped(
    orders.filter((order) => !isScheduled(order, today, businessDay)),
    ({ orario_ritiro, data_ritiro = '' }) => {
      if (!orario_ritiro) return LAST;
      return `${data_ritiro > businessDay ? 'after midnight' : ''}${orario_ritiro}`;
    },
    ({ orario_ritiro }) => (orario_ritiro ? `${orario_ritiro.slice(0, 2)}:00` : NO_TIME),
  );

/** The orders of later days, by the day. */
export const byDay = (orders: OpenOrder[], today = calendarDay(), businessDay = today): Group[] =>
  grouped(
    orders.filter((order) => isScheduled(order, today, businessDay)),
    ({ orario_ritiro, data_ritiro }) => `${data_ritiro}${orario_ritiro || LAST}`,
    ({ data_ritiro }) => data_ritiro!,
  );

function grouped(
  orders: OpenOrder[],
  sortKey: (order: Order) => string,
  keyOf: (order: Order) => string,
): Group[] {
  const groups: Group[] = [];
  for (const order of [...orders].sort((one, other) => inOrder(sortKey(one), sortKey(other)))) {
    const key = keyOf(order);
    if (groups.at(-1)?.key !== key) groups.push({ key, orders: [] });
    groups.at(-1)!.orders.push(order);
  }
  return groups;
}

/** Whether the counter has collected all dishes from the kitchen. */
export const isAllCollected = (order: Order, menu: Category[]) =>
  order.carrello.length > 0 &&
  order.carrello.every((line) => progressOf(line, stationOf(menu, line.id, line), order) === 'collected');

const HOUR = 3_600_000;

/** Time until an order leaves the trash, in ms. Negative if that time is over or unknown. */
export const timeInTrash = ({ timestamp_eliminazione: since }: Order, now: number) =>
  since ? since + 24 * HOUR - now : -1;

export const wholeHours = (milliseconds: number) => Math.floor(milliseconds / HOUR);

/** Customer data, by the names of the order's fields. */
export type Customer = Record<
  | 'cliente_nome'
  | 'data_ritiro'
  | 'orario_ritiro'
  | 'cliente_telefono'
  | 'indirizzo_via'
  | 'indirizzo_citofono'
  | 'indirizzo_piano'
  | 'indirizzo_note',
  string
> &
  Required<Pick<Order, 'metodo_consegna' | 'stato_pagamento'>>;

/** Customer data of an order, with defaults. */
export const customerOf = (order: Order): Customer => ({
  cliente_nome: order.cliente_nome ?? '',
  data_ritiro: order.data_ritiro || calendarDay(),
  orario_ritiro: order.orario_ritiro ?? '',
  cliente_telefono: order.cliente_telefono ?? '',
  metodo_consegna: order.metodo_consegna === 'consegna' ? 'consegna' : 'ritiro',
  stato_pagamento: order.stato_pagamento === 'pagato' ? 'pagato' : 'da_pagare',
  indirizzo_via: order.indirizzo_via ?? '',
  indirizzo_citofono: order.indirizzo_citofono ?? '',
  indirizzo_piano: order.indirizzo_piano ?? '',
  indirizzo_note: order.indirizzo_note ?? '',
});

type Wish = Pick<Customer, 'cliente_nome' | 'data_ritiro' | 'orario_ritiro'>;

/** The time of an order, with the day unless it is today. */
export const whenText = (
  { data_ritiro, orario_ritiro = '' }: Pick<Order, 'data_ritiro' | 'orario_ritiro'>,
  today = calendarDay(),
) =>
  !data_ritiro || data_ritiro === today
    ? orario_ritiro
    : `${orario_ritiro} (${dayAndMonthText(data_ritiro, 'it')})`.trim();

/** The label of a takeaway, stored in place of a table's name. Kitchen tickets read name and time from it. */
export const takeawayLabel = (fields: Wish, today = calendarDay()) =>
  `${fields.cliente_nome} - ${whenText(fields, today)}`;
