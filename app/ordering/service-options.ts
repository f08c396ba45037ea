import { asLine, asNumber, asPrice, asText, isUnknown, settle } from '../ground/stored';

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
  /** Guests order only once a waiter has opened their table. */
  richiedi_apertura_tavolo: boolean;
  pay_cassa: boolean;
  pay_stripe: boolean;
  /** The publishable key of the payment provider. */
  stripe_pk: string;
  torna_sito_attivo: boolean;
  torna_sito_url: string;
}

const METHODS: unknown[] = ['manuale', 'rapido', 'automatico'];

/** What a store has set, of all that it may set. */
export function optionsFrom(stored: object = {}): Partial<ServiceOptions> {
  const options = settle<Partial<ServiceOptions>>(stored, {
    metodo: (method) => (METHODS.includes(method) ? (method as ServiceOptions['metodo']) : undefined),
    timeout: asNumber,
    costo_coperto: asPrice,
    stripe_pk: asLine,
    torna_sito_url: asText,
  });
  return Object.fromEntries(Object.entries(options).filter(([, value]) => value !== null));
}

/** What a cover adds to a bill. Where nobody can read the charge, the screens say so: no order waits for it. */
export const coverCharge = ({ costo_coperto = 0 }: Partial<ServiceOptions>) =>
  isUnknown(costo_coperto) ? 0 : Math.max(0, costo_coperto);

/** Whether guests can pay online. */
export const takesOnlinePayment = ({ pay_stripe, stripe_pk }: Partial<ServiceOptions>) =>
  Boolean(pay_stripe && stripe_pk);
