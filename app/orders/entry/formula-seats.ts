import { storeNow } from '../../ground/clock';
import { CONFIG_MENU } from '../../menu/menu-record';
import {
  byNames,
  type FormulaState,
  formulasAt,
  isDrinkOf,
  isFoodOf,
  menuAtTable,
  mostSeats,
} from '../../ordering/formulas';
import { portionsOf } from '../../ordering/lines';
import type { OpenOrder, OrderLine } from '../../ordering/order';
import { asServed } from '../../ordering/service-options';
import { CONFIG_COMANDE_PREFS } from '../options/options-record';
import { entry, entryChanged, opened, storedOrder } from './entry';

/** The formulas at the open table, with the seats that the waiter has chosen in this dialog. */
interface TableFormulas {
  coperti: number;
  list: FormulaState[];
  byNome: Record<string, FormulaState>;
  cmdDb: OpenOrder | undefined;
}

/** How many seats the waiter had chosen for each formula, before added dishes required more. */
let chosenBefore: Record<string, number> = {};

/**
 * Returns the formula's seats if some were added in this dialog. Otherwise returns 0, so that the stored number
 * applies, which a colleague may change.
 */
const chosenHere = ({ postiDb, postiEffettivi }: FormulaState) =>
  postiEffettivi > postiDb ? postiEffettivi : 0;

/** Adds seats for an added dish. They disappear again when the dish is removed. */
export function raiseSeats(formula: FormulaState, seats: number) {
  chosenBefore[formula.nome] ??= chosenHere(formula);
  entry.AYCE_POS_POSTI[formula.nome] = seats;
}

/** The stored order that this dialog has opened or sent. Ignores an order that another device has opened meanwhile. */
const openedOrder = () => (entry.ID_COMANDA_ATTUALE ? storedOrder() : undefined);

export const menuOfTable = () => menuAtTable(CONFIG_MENU.value, openedOrder(), entry.CARRELLO_COMANDA);

/** The formulas at the open table, with their seats. */
export function getStatoAycePOS(): TableFormulas {
  const { SALA_ATTUALE, TAVOLO_ATTUALE, ID_COMANDA_ATTUALE } = entry;
  const key = [SALA_ATTUALE, TAVOLO_ATTUALE, ID_COMANDA_ATTUALE ?? 'new'].join('|');
  if (key !== entry._AYCE_POS_SESSION_KEY) {
    entry._AYCE_POS_SESSION_KEY = key;
    entry.AYCE_POS_POSTI = {};
  }
  const cmdDb = openedOrder();
  if (Object.keys(entry.AYCE_POS_POSTI).length === 0) chosenBefore = {};
  for (const [nome, seats] of Object.entries(chosenBefore))
    entry.AYCE_POS_POSTI[nome] = Math.max(seats, newFoodOf(nome), newDrinksOf(nome));
  const coperti = entry.COPERTI_ATTUALI || 1;
  const list = formulasAt({
    menu: CONFIG_MENU.value,
    order: cmdDb && asServed(cmdDb, CONFIG_COMANDE_PREFS.value, +storeNow()),
    cart: entry.CARRELLO_COMANDA,
    covers: coperti,
    chosen: entry.AYCE_POS_POSTI,
    holdsUp,
  });
  entry.AYCE_POS_POSTI = Object.fromEntries(list.map((formula) => [formula.nome, chosenHere(formula)]));
  return { coperti, list, byNome: byNames(list, menuOfTable()), cmdDb };
}

/**
 * Whether this order line must be served before the formula's next round. Older order lines store only the formula's
 * station, not its name.
 */
const holdsUp = (line: OrderLine, { nome, partita }: Pick<FormulaState, 'nome' | 'partita'>) =>
  Boolean(line.is_ayce_item) &&
  (line.ayce_formula ? line.ayce_formula === nome : line.ayce_partita === partita);

/** Counts the portions that are not sent yet. */
export const unsent = (counts: (line: OrderLine) => boolean) =>
  Math.max(0, portionsOf(entry.CARRELLO_COMANDA, counts) - portionsOf(opened.carrello, counts));

export const newFoodOf = (formula: string) => unsent((line) => isFoodOf(line, formula));

const newDrinksOf = (formula: string) => unsent((line) => isDrinkOf(line, formula));

export const drinksOf = ({ nome, bevandeUsate }: FormulaState) => bevandeUsate + newDrinksOf(nome);

/** Adds or removes seats of a formula. Seats that were already sent, or that the dishes need, cannot be removed. */
export function cambiaPostiAycePOS(name: string, step: number) {
  const { coperti, list, byNome } = getStatoAycePOS();
  const formula = byNome[name];
  if (!formula) return;
  const least = Math.max(formula.postiDb, newFoodOf(name), drinksOf(formula));
  const most = mostSeats(formula, list, coperti, least);
  entry.AYCE_POS_POSTI[name] = Math.min(most, Math.max(least, formula.postiEffettivi + step));
  delete chosenBefore[name];
  entryChanged();
}
