import { asBoolean, asLine, asNumber, asPrice, asText, isUnknown, settle } from '../ground/stored';
import { type BillableOrder, exact, paidCheckouts } from './account';
import { asCollected, type Order } from './order';

/** How a store serves its tables, and what its guests may do from their phones. */
export interface ServiceOptions {
  /** How the "ready" mark of a table is cleared: in the table's dialog, on the map, or automatically. */
  metodo: 'manuale' | 'rapido' | 'automatico';
  /** Seconds until the "ready" mark is cleared automatically. */
  timeout: number;
  /** The cover charge, in euros per guest. */
  costo_coperto: number;
  /** Guests see the menu unless this is `false`, even if the store has never set it. */
  menu_digitale_attivo: boolean;
  self_order_attivo: boolean;
  /** Orders are switched off in this store, so guests must not order: nobody would see their orders. */
  comande_spento?: boolean;
  /** Guests order only once a waiter has opened their table. */
  richiedi_apertura_tavolo: boolean;
  pay_cassa: boolean;
  pay_stripe: boolean;
  /** The publishable key of the payment provider. */
  stripe_pk: string;
  torna_sito_attivo: boolean;
  torna_sito_url: string;
}

/** How a store clears the "ready" mark of a table: by hand, or automatically after some time. */
export type PickUp = Partial<Pick<ServiceOptions, 'metodo' | 'timeout'>>;

/**
 * Whether ready dishes count as served. In automatic mode, they do once the last one has been ready for `timeout`
 * seconds.
 */
export function isAssumedServed(
  {
    timestamp_modifica: changed,
    timestamp_pronto: ready = changed,
  }: Pick<Order, 'timestamp_modifica' | 'timestamp_pronto'>,
  { metodo, timeout }: PickUp,
  now: number,
) {
  const since = Math.min(changed, ready);
  return metodo === 'automatico' && since > 0 && now - since > (timeout || 45) * 1000;
}

/**
 * Marks an order's ready dishes as picked up if they count as served. Without `now`, automatic mode does not wait for
 * its timeout.
 */
export const asServed = <T extends Order>(order: T, pickUp: PickUp, now = Number.POSITIVE_INFINITY): T =>
  isAssumedServed(order, pickUp, now) ? { ...order, ...asCollected(order) } : order;

const METHODS: unknown[] = ['manuale', 'rapido', 'automatico'];

/** Reads a store's options. Those that it has not set are missing. */
export function optionsFrom(stored: object = {}): Partial<ServiceOptions> {
  const options = settle<Partial<ServiceOptions>>(stored, {
    metodo: (method) => (METHODS.includes(method) ? (method as ServiceOptions['metodo']) : undefined),
    timeout: asNumber,
    costo_coperto: asPrice,
    menu_digitale_attivo: asBoolean,
    self_order_attivo: asBoolean,
    comande_spento: asBoolean,
    richiedi_apertura_tavolo: asBoolean,
    pay_cassa: asBoolean,
    pay_stripe: asBoolean,
    stripe_pk: asLine,
    torna_sito_attivo: asBoolean,
    torna_sito_url: asText,
  });
  return Object.fromEntries(Object.entries(options).filter(([, value]) => value !== null));
}

/**
 * The cover charge per guest. A table that has already paid it keeps the old charge. An unreadable charge counts as 0,
 * so that it blocks no order.
 */
export function coverCharge(
  { costo_coperto = 0 }: Partial<ServiceOptions>,
  order?: BillableOrder | null,
): number {
  const { incassato, stato_pagamento, coperti = 0 } = order ?? {};
  const noted = order ? [incassato, ...paidCheckouts(order)] : [];
  const paid = noted.find((one) => one?.costo_coperto !== undefined);
  if (paid) return paid.costo_coperto!;
  // A fully paid table keeps the cover charge that it paid, even 0. A table without covers has not paid any.
  if (incassato && stato_pagamento === 'pagato' && coperti > 0)
    return exact((incassato.coperti.online + incassato.coperti.cassa) / coperti);
  return isUnknown(costo_coperto) ? 0 : Math.max(0, costo_coperto);
}

/** Whether the store accepts orders from guests' phones. */
export const takesGuestOrders = ({ self_order_attivo, comande_spento }: Partial<ServiceOptions>) =>
  Boolean(self_order_attivo) && !comande_spento;

export const takesOnlinePayment = ({ pay_stripe, stripe_pk }: Partial<ServiceOptions>) =>
  Boolean(pay_stripe && stripe_pk);
