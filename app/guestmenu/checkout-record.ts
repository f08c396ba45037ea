import { doc } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import type { Settings } from '../ground/settings';
import { asList } from '../ground/stored';
import { changeAsVisitor } from '../ground/visitor';
import { checkoutOf, placesOf } from '../ordering/checkout';
import { orderFrom } from '../ordering/order';
import { coverCharge, type ServiceOptions } from '../ordering/service-options';
import { seatsOf } from './cart-cost';
import { keepCheckout, ownCheckouts } from './own-checkouts';
import type { Stored } from './sending-record';

/** What a guest pays for: what has just been sent, with so much for covers, or all that is left. */
export interface Paying {
  order: string;
  options: Partial<ServiceOptions>;
  sent?: { stored: Stored[]; covers: number };
}

/**
 * Notes on the order what the payment service is about to be asked for, and tells the amount with the name of the checkout. Nothing
 * is noted where it is less than `least`.
 */
export async function noteCheckout(
  settings: Settings,
  store: string,
  { order, options, sent }: Paying,
  least: number,
): Promise<{ importo: number; pagamento: string }> {
  // By its moment a checkout is known. Two phones may have the same millisecond.
  const now = +storeNow() + Math.random();
  // It may arrive without an answer. Then it must not keep this phone from asking again.
  keepCheckout(now);
  const importo = await changeAsVisitor(settings, async (transaction, db) => {
    const record = doc(db, 'anagrafica_locali', store, 'comande_attive', order);
    const stored = (await transaction.get(record)).data();
    if (!stored) throw new Error('The order is closed.');
    const table = orderFrom(stored);
    // The answer of an earlier attempt may have been lost.
    const known = table.pagamenti?.find(({ quando }) => quando === now);
    if (known) return known.importo;
    const wish = sent && {
      places: placesOf(
        sent.stored.flatMap(({ added }) => added),
        table,
        now,
      ),
      seats: seatsOf(sent.stored),
      covers: sent.covers,
    };
    const checkout = checkoutOf(table, coverCharge(options, table), now, wish, ownCheckouts());
    const before = asList(stored.pagamenti);
    if (checkout.importo >= least) transaction.update(record, { pagamenti: [...before, checkout] });
    return checkout.importo;
  });
  return { importo, pagamento: String(now) };
}
