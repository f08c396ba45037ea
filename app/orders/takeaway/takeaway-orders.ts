import { inOrder } from '../../ground/text-order';
import { type Category, stationOf } from '../../ordering/menu';
import { type OpenOrder, type Order, progressOf } from '../../ordering/order';
import { calendarDay, dayAndMonthText } from '../../shell/dates';
import { isOfLaterDay } from '../expected';

/** What customers fetch or have delivered, with or without what lies in the trash. */
export const takeaways = (orders: OpenOrder[], areBinned = false) =>
  orders.filter(
    ({ tipo_ordine, cestinato }) => tipo_ordine === 'asporto' && Boolean(cestinato) === areBinned,
  );

/** Orders that are wanted in the same hour, or on the same day. */
export interface Group {
  key: string;
  orders: OpenOrder[];
}

/** What stands in place of an hour. */
export const NO_TIME = 'Senza Orario';

/** What has no time comes after all that has one. */
const LAST = 'last';

const isScheduled = ({ data_ritiro = '', orario_ritiro }: Order, today: string, atWork: string) =>
  isOfLaterDay(data_ritiro, orario_ritiro, today, atWork);

/**
 * Today's orders by the hour, and after them those of the night for whoever works into it. What nobody has fetched yesterday
 * is still among them.
 */
export const byHour = (orders: OpenOrder[], today = calendarDay(), atWork = today): Group[] =>
  grouped(
    orders.filter((order) => !isScheduled(order, today, atWork)),
    ({ orario_ritiro, data_ritiro = '' }) => {
      if (!orario_ritiro) return LAST;
      return `${data_ritiro > atWork ? 'after midnight' : ''}${orario_ritiro}`;
    },
    ({ orario_ritiro }) => (orario_ritiro ? `${orario_ritiro.slice(0, 2)}:00` : NO_TIME),
  );

/** The orders of later days, by the day. */
export const byDay = (orders: OpenOrder[], today = calendarDay(), atWork = today): Group[] =>
  grouped(
    orders.filter((order) => isScheduled(order, today, atWork)),
    ({ orario_ritiro, data_ritiro }) => `${data_ritiro}${orario_ritiro || LAST}`,
    ({ data_ritiro }) => data_ritiro!,
  );

function grouped(
  orders: OpenOrder[],
  place: (order: Order) => string,
  keyOf: (order: Order) => string,
): Group[] {
  const groups: Group[] = [];
  for (const order of [...orders].sort((one, other) => inOrder(place(one), place(other)))) {
    const key = keyOf(order);
    if (groups.at(-1)?.key !== key) groups.push({ key, orders: [] });
    groups.at(-1)!.orders.push(order);
  }
  return groups;
}

/** Whether the counter has all dishes of an order from the kitchen. */
export const isAllCollected = (order: Order, menu: Category[]) =>
  order.carrello.length > 0 &&
  order.carrello.every((line) => progressOf(line, stationOf(menu, line.id, line), order) === 'collected');

const HOUR = 3_600_000;

/** How long an order stays in the trash yet, in milliseconds. One that does not say since when has had its time. */
export const timeInTrash = ({ timestamp_eliminazione: since }: Order, now: number) =>
  since ? since + 24 * HOUR - now : -1;

export const wholeHours = (milliseconds: number) => Math.floor(milliseconds / HOUR);

/** What is asked about a customer, by the fields of the order. */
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

/** The same of an order, with what it lacks. */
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

/** The time of an order, with its day where that is not today. */
export const whenText = (
  { data_ritiro, orario_ritiro = '' }: Pick<Order, 'data_ritiro' | 'orario_ritiro'>,
  today = calendarDay(),
) =>
  !data_ritiro || data_ritiro === today
    ? orario_ritiro
    : `${orario_ritiro} (${dayAndMonthText(data_ritiro, 'it')})`.trim();

/** What stands in place of a table's name. The kitchen's tickets take name and time from it. */
export const takeawayLabel = (wish: Wish, today = calendarDay()) =>
  `${wish.cliente_nome} - ${whenText(wish, today)}`;
