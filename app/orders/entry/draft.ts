import { CONFIG_MENU } from '../../menu/menu-record';
import { type Account, accountOf } from '../../ordering/account';
import type { Order, OrderLine } from '../../ordering/order';
import { withPayments } from '../../ordering/payments';
import { type Entered, namesOf, withEntered } from '../../ordering/sending';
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

/** What has been entered at the open table, with its formulas as they are shown. */
export const entered = (formulas = isTakeawayEntry() ? [] : getStatoAycePOS().list): Entered => ({
  ...tableOfEntry(),
  coperti: entry.COPERTI_ATTUALI,
  carrello: entry.CARRELLO_COMANDA,
  opened,
  formulas,
  perCover: perCover(storedOrder()),
  pickUp: CONFIG_COMANDE_PREFS.value,
});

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
  const table = entered();
  const { next, places } = withEntered(table, CONFIG_MENU.value, order);
  const shown = { ...next, coperti: order?.coperti ?? next.coperti };
  const payments = withPayments(shown, table.perCover, order, places);
  return {
    lines: payments.carrello,
    formulas: next.formula_ayce,
    account: accountOf({ ...shown, ...payments }, table.perCover),
  };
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

/** What somebody may leave only when asked. At a table without an order that is its dishes alone: covers and seats belong to nobody yet. */
export function isToBeSent() {
  if (!entry.ID_COMANDA_ATTUALE) return entry.CARRELLO_COMANDA.length > 0;
  const { added, dropped } = unsentHere();
  return hasUnsentLines() || added.length + dropped.length > 0;
}
