import { asBoolean, asLine, asNumber, asPrice, asText, isUnknown, settle } from '../ground/stored';
import { arrivedCheckouts, type Billed, exact } from './account';
import { asCollected, type Order } from './order';

/** How a store serves its tables, and what its guests may do from their phones. */
export interface ServiceOptions {
  /** How the mark of a table goes out whose dishes are ready: at the table, on the map, or by itself. */
  metodo: 'manuale' | 'rapido' | 'automatico';
  /** After so many seconds it goes out by itself. */
  timeout: number;
  /** Euros for each guest at a table. */
  costo_coperto: number;
  /** Guests see the menu unless this is exactly `false`. */
  menu_digitale_attivo: boolean;
  self_order_attivo: boolean;
  /** The orders of the store are switched off: nobody would see what guests go on ordering. */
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

/** How a store hears that dishes have come to their table. */
export type PickUp = Partial<Pick<ServiceOptions, 'metodo' | 'timeout'>>;

/**
 * Whether what is ready counts as brought: where nobody says so, it was brought after a while. What is ordered or paid since then
 * calls nobody back to the kitchen.
 */
export function isBrought(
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
 * An order with what was brought as picked up: the next round of a formula waits for that. Without an hour it counts as soon as it
 * is ready: what a guest has just ordered of the next round may not keep out the others who share it.
 */
export const asServed = <T extends Order>(order: T, pickUp: PickUp, now = Number.POSITIVE_INFINITY): T =>
  isBrought(order, pickUp, now) ? { ...order, ...asCollected(order) } : order;

const METHODS: unknown[] = ['manuale', 'rapido', 'automatico'];

/** What a store has set, of all that it may set. */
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
 * What a cover adds to a bill. At a table that has paid its covers they cost what they did then: a new charge would be owed beside it,
 * or give money back. Where nobody can read the charge, the screens say so: no order waits for it.
 */
export function coverCharge({ costo_coperto = 0 }: Partial<ServiceOptions>, order?: Billed | null): number {
  const { incassato, stato_pagamento, coperti = 0 } = order ?? {};
  const noted = order ? [incassato, ...arrivedCheckouts(order)] : [];
  const paid = noted.find((one) => one?.costo_coperto !== undefined);
  if (paid) return paid.costo_coperto!;
  // A table that is paid whole may have had its covers for nothing. One without covers has paid no price for them.
  if (incassato && stato_pagamento === 'pagato' && coperti > 0)
    return exact((incassato.coperti.online + incassato.coperti.cassa) / coperti);
  return isUnknown(costo_coperto) ? 0 : Math.max(0, costo_coperto);
}

/** Whether guests can order from their phones now. */
export const takesGuestOrders = ({ self_order_attivo, comande_spento }: Partial<ServiceOptions>) =>
  Boolean(self_order_attivo) && !comande_spento;

/** Whether guests can pay online. */
export const takesOnlinePayment = ({ pay_stripe, stripe_pk }: Partial<ServiceOptions>) =>
  Boolean(pay_stripe && stripe_pk);
