import type { Order, OrderLine } from '../../ordering/order';
import type { Slip } from '../../ordering/sending';

/** An order that has been sent, and what is still to be printed of it: nothing where its tickets went with it. */
export interface Printout {
  order: Pick<Order, 'sala' | 'tavolo' | 'operatore' | 'carrello' | 'ultima_chiamata' | 'chiamate_uscite'>;
  unprinted: Slip[];
  /** What comes with a later course than it was ordered for. */
  moved: OrderLine[];
}

/** A sending that may have arrived, with what each of its tries would print, and the mark by which the server knows it. */
interface OnItsWay {
  store: string;
  mark: string;
  tries: Printout[];
}

/** It outlives a new start of the page, which is what people try when the network is gone. */
const KEPT_AS = 'comanda_senza_risposta';

export const onItsWay = () => JSON.parse(sessionStorage.getItem(KEPT_AS) ?? 'null') as OnItsWay | null;

export function keepOnItsWay(store: string, mark: string, { order, unprinted, moved }: Printout) {
  const { sala, tavolo, operatore, carrello, ultima_chiamata, chiamate_uscite } = order;
  const before = onItsWay();
  const tries = before?.mark === mark ? before.tries : [];
  const kept: OnItsWay = {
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
  sessionStorage.setItem(KEPT_AS, JSON.stringify(kept));
}

/** Ends with the answer, or for one sending alone: by then there may be another. */
export function forgetOnItsWay(mark = onItsWay()?.mark) {
  if (mark === onItsWay()?.mark) sessionStorage.removeItem(KEPT_AS);
}
