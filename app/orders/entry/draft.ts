import { CONFIG_MENU } from '../../menu/menu-record';
import { type Account, accountOf } from '../../ordering/account';
import { FormulaIsFull, type FormulaState, withSeatsFor } from '../../ordering/formulas';
import { OutOfStock } from '../../ordering/menu';
import { isTakeaway, type Order, type OrderLine } from '../../ordering/order';
import { withPayments } from '../../ordering/payments';
import { mergedFormulas, mergedLines, namesOf } from '../../ordering/sending';
import { asServed } from '../../ordering/service-options';
import { spoken } from '../../shell/dictionary';
import { CONFIG_COMANDE_PREFS, perCover } from '../options/options-record';
import {
  entry,
  hasUnsentLines,
  isTakeawayEntry,
  linesAsOpened,
  opened,
  storedOrder,
  tableOfEntry,
  unsentPortions,
} from './entry';
import { getStatoAycePOS } from './formula-seats';

/**
 * The order as it would be if it were sent now, with what others have ordered since the dialog was opened, and its account. What
 * the bill says does not change when the order is sent. The covers are the stored ones until then.
 */
export function draft(): {
  lines: OrderLine[];
  formulas: Order['formula_ayce'];
  account: Account;
} {
  const order = storedOrder();
  const table = tableOfEntry();
  const merged = mergedLines(entry.CARRELLO_COMANDA, opened.carrello, CONFIG_MENU.value, order);
  const next = {
    sala: table.sala,
    coperti: order?.coperti ?? entry.COPERTI_ATTUALI,
    carrello: merged.carrello,
    formula_ayce: isTakeaway(table)
      ? {}
      : mergedFormulas(order?.formula_ayce, seated(merged.carrello, order), []),
  };
  const payments = withPayments(next, perCover(order), order, merged.places);
  return {
    lines: payments.carrello,
    formulas: next.formula_ayce,
    account: accountOf({ ...next, ...payments }, perCover(order)),
  };
}

/** A guest may have begun the same formula meanwhile: each has a seat. Where they are too few, the sending says so. */
function seated(lines: OrderLine[], order?: Order): FormulaState[] {
  const { coperti, list } = getStatoAycePOS();
  const covers = order && coperti === opened.coperti ? order.coperti : coperti;
  try {
    const served = order && asServed(order, CONFIG_COMANDE_PREFS.value);
    return withSeatsFor(lines, list, covers || 1, served);
  } catch (error) {
    if (error instanceof FormulaIsFull || error instanceof OutOfStock) return list;
    throw error;
  }
}

/** What has been changed here, in words. */
export interface Unsent {
  added: string[];
  dropped: string[];
}

/** All that the server does not know: dishes, covers and seats, also where the kitchen has nothing to do with them. */
export function unsentHere(): Unsent {
  const { CARRELLO_COMANDA: cart, COPERTI_ATTUALI: covers } = entry;
  const before = linesAsOpened();
  const portions = unsentPortions();
  const more = cart.map((line, place) => ({ ...line, qty: portions[place]! }));
  const less = opened.carrello.map((line) => ({
    ...line,
    qty: line.qty - (cart[before.indexOf(line)]?.qty ?? 0),
  }));
  const named = (lines: OrderLine[]) => lines.filter(({ qty }) => qty > 0).map((line) => namesOf([line]));
  const seats = isTakeawayEntry() ? [] : getStatoAycePOS().list;
  const added = seats.flatMap(({ nome, postiEffettivi }) => {
    const more = postiEffettivi - (storedOrder()?.formula_ayce[nome]?.posti ?? 0);
    return more > 0 ? [`${more}x Formula ${nome}`] : [];
  });
  const areOthers = covers !== opened.coperti;
  return {
    added: [...named(more), ...added, ...(areOthers ? [`${spoken('Coperti:', 'Covers:')} ${covers}`] : [])],
    dropped: named(less),
  };
}

export function isToBeSent() {
  const { added, dropped } = unsentHere();
  return hasUnsentLines() || added.length + dropped.length > 0;
}
