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

/** The formulas at the open table, with the seats that were chosen here. */
interface TableFormulas {
  coperti: number;
  list: FormulaState[];
  byNome: Record<string, FormulaState>;
  cmdDb: OpenOrder | undefined;
}

/** Seats of the formulas whose dishes have raised them, as the waiter had chosen them before. */
let chosenBefore: Record<string, number> = {};

/** Seats that were sent are not chosen here: where a colleague takes them off the bill, they would come back to it. */
const chosenHere = ({ postiDb, postiEffettivi }: FormulaState) =>
  postiEffettivi > postiDb ? postiEffettivi : 0;

/** The seats of a formula rise with a dish that is added, and fall with it again. */
export function raiseSeats(formula: FormulaState, seats: number) {
  chosenBefore[formula.nome] ??= chosenHere(formula);
  entry.AYCE_POS_POSTI[formula.nome] = seats;
}

/** None where somebody else has opened the table since: what is entered here joins that order when it is sent. */
const openedOrder = () => (entry.ID_COMANDA_ATTUALE ? storedOrder() : undefined);

/** What the open table can order, and how. */
export const menuOfTable = () => menuAtTable(CONFIG_MENU.value, openedOrder(), entry.CARRELLO_COMANDA);

/** Seats that were chosen for another order are forgotten; the others are brought within the covers. */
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

/** Older lines name only the station of their formula. */
const holdsUp = (line: OrderLine, { nome, partita }: Pick<FormulaState, 'nome' | 'partita'>) =>
  Boolean(line.is_ayce_item) &&
  (line.ayce_formula ? line.ayce_formula === nome : line.ayce_partita === partita);

/** Portions that have been added since the dialog was opened: those that are sent next. */
export const unsent = (counts: (line: OrderLine) => boolean) =>
  Math.max(0, portionsOf(entry.CARRELLO_COMANDA, counts) - portionsOf(opened.carrello, counts));

export const newFoodOf = (formula: string) => unsent((line) => isFoodOf(line, formula));

const newDrinksOf = (formula: string) => unsent((line) => isDrinkOf(line, formula));

export const drinksOf = ({ nome, bevandeUsate }: FormulaState) => bevandeUsate + newDrinksOf(nome);

/** Changes how many guests take a formula, between what they have ordered of it and the covers that are left. */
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
