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

/**
 * What a guest wants to pay online: the items in `sent` or, without it, all that the table owes. `covers` is the cover
 * charge to pay, in euros.
 */
export interface Paying {
  order: string;
  options: Partial<ServiceOptions>;
  sent?: { stored: Stored[]; covers: number };
}

/**
 * Adds a checkout to the order before the guest pays, and returns its amount and ID. If the amount is below `least`,
 * the checkout is not stored.
 */
export async function noteCheckout(
  settings: Settings,
  store: string,
  { order, options, sent }: Paying,
  least: number,
): Promise<{ importo: number; pagamento: string }> {
  // The time is the checkout's ID. The random fraction is for two phones that start a checkout in the same millisecond.
  const now = +storeNow() + Math.random();
  // Store the checkout's ID on the phone before asking the server: if the answer is lost, the phone must still
  // recognise its own checkout. Otherwise, another phone would seem to be paying.
  keepCheckout(now);
  const importo = await changeAsVisitor(settings, async (transaction, db) => {
    const record = doc(db, 'anagrafica_locali', store, 'comande_attive', order);
    const stored = (await transaction.get(record)).data();
    if (!stored) throw new Error('The order is closed.');
    const table = orderFrom(stored);
    // If the answer to an earlier attempt was lost, the checkout is already stored.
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
