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

/** The input in the open dialog. `formulas`: the table's formulas, with the seats that the dialog shows. */
export const entered = (formulas = isTakeawayEntry() ? [] : getStatoAycePOS().list): Entered => ({
  ...tableOfEntry(),
  coperti: entry.COPERTI_ATTUALI,
  carrello: entry.CARRELLO_COMANDA,
  opened,
  formulas,
  perCover: perCover(storedOrder()),
  pickUp: CONFIG_COMANDE_PREFS.value,
});

/** The order and its bill as if it were sent now. A stored order keeps its number of covers. */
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

/** Unsent changes as readable texts. */
export interface Unsent {
  added: string[];
  dropped: string[];
}

/**
 * Returns the unsent changes in the order dialog: added and removed dishes, added formula seats, and a new number of
 * guests.
 */
export function unsentChanges(): Unsent {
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

/** Whether the order dialog has unsent changes. In a new order, only dishes count as changes. */
export function hasUnsentChanges() {
  if (!entry.ID_COMANDA_ATTUALE) return entry.CARRELLO_COMANDA.length > 0;
  const { added, dropped } = unsentChanges();
  return hasUnsentLines() || added.length + dropped.length > 0;
}
