import { CONFIG_MENU } from '../../menu/menu-record';
import { type Account, accountOf } from '../../ordering/account';
import { isTakeaway, type Order, type OrderLine } from '../../ordering/order';
import { withPayments } from '../../ordering/payments';
import { mergedFormulas, mergedLines, type Slip, slipsOf } from '../../ordering/sending';
import { perCover } from '../options/options-record';
import { entry, hasUnsentLines, isTakeawayEntry, opened, storedOrder, tableOfEntry } from './entry';
import { getStatoAycePOS } from './formula-seats';

/**
 * The order as it would be if it were sent now, with what others have ordered since the dialog was opened, and its account. What
 * the bill says does not change when the order is sent. The covers are the stored ones until then.
 */
export function draft(): {
  lines: OrderLine[];
  formulas: Order['formula_ayce'];
  account: Account;
  unsent: Slip[];
} {
  const order = storedOrder();
  const table = tableOfEntry();
  const merged = mergedLines(entry.CARRELLO_COMANDA, opened.carrello, CONFIG_MENU.value, order);
  const next = {
    sala: table.sala,
    coperti: order?.coperti ?? entry.COPERTI_ATTUALI,
    carrello: merged.carrello,
    formula_ayce: isTakeaway(table) ? {} : mergedFormulas(order?.formula_ayce, getStatoAycePOS().list, []),
  };
  const payments = withPayments(next, perCover(order), order, merged.places);
  return {
    lines: payments.carrello,
    formulas: next.formula_ayce,
    account: accountOf({ ...next, ...payments }, perCover(order)),
    unsent: slipsOf(merged),
  };
}

/** Whether anything has been changed here that the server does not know: dishes, covers or seats. */
export const isToBeSent = () =>
  hasUnsentLines() ||
  entry.COPERTI_ATTUALI !== opened.coperti ||
  (!isTakeawayEntry() &&
    getStatoAycePOS().list.some(
      ({ nome, postiEffettivi }) => postiEffettivi > (storedOrder()?.formula_ayce[nome]?.posti ?? 0),
    ));
