import type { Order, OrderLine } from '../../ordering/order';
import type { Slip } from '../../ordering/sending';

/** A sent order, with the tickets that this page still has to print. */
export interface Printout {
  order: Pick<Order, 'sala' | 'tavolo' | 'operatore' | 'carrello' | 'ultima_chiamata' | 'chiamate_uscite'>;
  unprinted: Slip[];
  /** Dishes that are served with a later course than ordered. */
  moved: OrderLine[];
}

/**
 * An order that the server has not confirmed yet. `tries` has one entry for each attempt to send it: what to print if
 * the server has stored that attempt.
 */
interface UnconfirmedOrder {
  store: string;
  mark: string;
  tries: Printout[];
}

/** Key in `sessionStorage` of the unconfirmed order. It survives a reload: users reload if the network fails. */
const STORAGE_KEY = 'comanda_senza_risposta';

export const unconfirmedOrder = () =>
  JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? 'null') as UnconfirmedOrder | null;

export function keepUnconfirmedOrder(store: string, mark: string, { order, unprinted, moved }: Printout) {
  const { sala, tavolo, operatore, carrello, ultima_chiamata, chiamate_uscite } = order;
  const before = unconfirmedOrder();
  const tries = before?.mark === mark ? before.tries : [];
  const kept: UnconfirmedOrder = {
    store,
    mark,
    tries: [
      ...tries,
      {
        order: { sala, tavolo, operatore, carrello, ultima_chiamata, chiamate_uscite },
        unprinted,
        moved,
      },
    ],
  };
  sessionStorage.setItem(STORAGE_KEY, JSON.stringify(kept));
}

/** Forgets the unconfirmed order. Does nothing if `mark` belongs to an earlier order. */
export function forgetUnconfirmedOrder(mark = unconfirmedOrder()?.mark) {
  if (mark === unconfirmedOrder()?.mark) sessionStorage.removeItem(STORAGE_KEY);
}
