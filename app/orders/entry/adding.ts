import { operations } from '../../ground/operations';
import { asPrice, isUnknown } from '../../ground/stored';
import { CONFIG_MENU } from '../../menu/menu-record';
import { exact } from '../../ordering/account';
import { withMore, withPortion } from '../../ordering/cart';
import { INCLUDED_DRINK, mostSeats } from '../../ordering/formulas';
import { withoutMarks } from '../../ordering/lines';
import {
  type Category,
  type Dish,
  dishOf,
  formulaCalled,
  isFormula,
  isSoldOut,
  stockOf,
} from '../../ordering/menu';
import {
  ADDING_PRESSES,
  courseOf,
  LINE_IDENTITY,
  nextFreeCourse,
  type OrderLine,
} from '../../ordering/order';
import {
  changedSince,
  entry,
  entryChanged,
  isTakeawayEntry,
  opened,
  storedOrder,
  unsentPortions,
} from './entry';
import { drinksOf, getStatoAycePOS, menuOfTable, newFoodOf, raiseSeats, unsent } from './formula-seats';
import { hasEnded } from './line-states';
import {
  refuseDrinks,
  refuseFood,
  refuseFormulaDish,
  refuseLine,
  refuseLowStock,
  refuseRound,
  refuseSoldOut,
  refuseUnpriced,
} from './refusals';

export interface FormulaPart {
  kind: 'food' | 'bibita';
  formula: string;
}

/** Adds a portion of a dish, or shows why that is impossible. For a composed dish, opens its choices first. */
export function aggiungiAlCarrello(
  id: string,
  nome: string,
  price: number,
  kind?: FormulaPart['kind'] | null,
  formulaName?: string | null,
) {
  const found = findDish(id);
  const dish = found?.dish;
  if (dish && isSoldOut(dish)) return refuseSoldOut();
  if (dish && exceedsStock(dish, 1)) return refuseLowStock(dish);

  const category = formulaCalled(menuOfTable(), formulaName) ?? found?.category;
  const isIncluded = Boolean(category && isFormula(category) && !isTakeawayEntry());
  const isDrink = isIncluded && (kind ?? dish?.tipo_ayce) === 'bibita';
  const formula = isIncluded ? getStatoAycePOS().byNome[category!.nome]! : undefined;
  if (formula && !mayHaveMore(formula.nome, isDrink)) return;

  const prezzo = isIncluded ? 0 : (asPrice(price) ?? 0);
  if (isUnknown(prezzo)) return refuseUnpriced(nome);
  // A composed dish gets its price later, with its choices.
  if (!dish?.componibile?.attivo && isFreeToTakeAway(id, prezzo)) return refuseFormulaDish(nome);
  const line = {
    id,
    nome,
    prezzo_base: prezzo,
    uscita: nextFreeCourse(entry.ID_COMANDA_ATTUALE ? storedOrder() : undefined),
    is_ayce_item: isIncluded && !isDrink,
    is_ayce_drink_inclusa: isDrink,
    ayce_partita: isIncluded ? category!.partita : null,
    ayce_formula: formula?.nome ?? null,
  };
  if (dish?.componibile?.attivo) {
    operations.apriCompositorePiattoPOS({ ...line, componibile: dish.componibile });
    return entryChanged();
  }
  const before = entry.CARRELLO_COMANDA;
  const portion = { ...line, prezzo, qty: 1, note: isDrink ? INCLUDED_DRINK : '' };
  entry.CARRELLO_COMANDA = withPortion(before, portion);
  entryChanged(changedSince(before));
}

/** Finds a dish on the menu, preferably in the open category. */
function findDish(id: string): { dish: Dish; category: Category } | undefined {
  const menu = menuOfTable();
  for (const category of [menu[entry.CATEGORIA_POS_ATTIVA], ...menu]) {
    const dish = category?.prodotti.find(({ id_catalogo }) => id_catalogo === id);
    if (dish) return { dish, category: category! };
  }
}

/** Whether a takeaway customer would get a formula's dish for free. */
export function isFreeToTakeAway(id: string, price: number): boolean {
  const category = findDish(id)?.category;
  return isTakeawayEntry() && price === 0 && category !== undefined && isFormula(category);
}

/** Changes the number of portions of an order line. Removing one is always allowed. */
export function modificaQtaCarrello(position: number, change: number) {
  const line = entry.CARRELLO_COMANDA[position];
  if (!line) return;
  if (change > 0) {
    const dish = dishOf(CONFIG_MENU.value, line.id);
    if (dish && exceedsStock(dish, change)) return refuseLowStock(dish);
    if (!mayAddToLine(line)) return;
  }
  const { prezzo } = currentPrices(line);
  if (change > 0 && isUnknown(prezzo)) return refuseUnpriced(line.nome);
  if (change > 0) addPortion(position, prezzo !== line.prezzo || hasEnded(position));
  else removePortion(line);
  entryChanged();
}

/** A press of "+" on an order line. If the portion was added to another line, `beside` identifies the pressed one. */
interface Press {
  beside?: object;
}

/** Presses of "+", oldest first, since the order was opened or last sent. */
let presses: Press[] = [];
let pressesFor = opened;

const identityOf = (line: OrderLine) => {
  line[LINE_IDENTITY] ??= {};
  return line[LINE_IDENTITY];
};

function addPortion(position: number, isApart: boolean) {
  const line = entry.CARRELLO_COMANDA[position]!;
  if (pressesFor !== opened) [pressesFor, presses] = [opened, []];
  const press: Press = isApart ? { beside: identityOf(line) } : {};
  presses.push(press);
  const portion = { qty: 1, [ADDING_PRESSES]: [press] };
  entry.CARRELLO_COMANDA = isApart
    ? withPortion(entry.CARRELLO_COMANDA, { ...newPortionOf(line, hasEnded(position)), ...portion })
    : entry.CARRELLO_COMANDA.map((other) => (other === line ? withMore(line, portion) : other));
}

/** Removes a portion, if possible one that was added with "+": others may be served or paid. */
function removePortion(line: OrderLine) {
  const lines = entry.CARRELLO_COMANDA;
  const left = pressesFor === opened ? presses : [];
  const isHere = (press: Press) => line[ADDING_PRESSES]?.includes(press) === true;
  // Each press of "+" is noted in its order line. After a note has split a line in two, both lines have the same
  // presses. Look in the unsent line first.
  const portions = unsentPortions();
  const unsentFirst = [...lines.filter((_, position) => portions[position]), ...lines];
  const holderOf = (press: Press) =>
    isHere(press) ? line : unsentFirst.find((other) => other[ADDING_PRESSES]?.includes(press));
  const wasHere = (press: Press) =>
    press.beside ? press.beside === identityOf(line) && holderOf(press) : isHere(press);
  const last = left.findLast(wasHere) ?? left.findLast(isHere);
  const from = (last && holderOf(last)) ?? line;
  presses = left.filter((press) => press !== last);
  entry.CARRELLO_COMANDA = lines
    .map((other) => (other === from ? { ...from, qty: from.qty - 1 } : other))
    .filter(({ qty }) => qty > 0);
}

/** Copies an order line for a new portion, at the current price. */
const newPortionOf = (line: OrderLine, isEnded: boolean): OrderLine => ({
  ...withoutMarks(line),
  ...currentPrices(line),
  qty: 1,
  uscita: isEnded ? nextFreeCourse(storedOrder()) : courseOf(line),
});

/**
 * The price of a new portion: the menu's current price. In a formula, or if that price is unclear, the price of the
 * order line.
 */
function currentPrices({ id, prezzo, prezzo_base, ayce_formula }: OrderLine) {
  const prices = new Set(
    CONFIG_MENU.value.flatMap((category) =>
      category.prodotti
        .filter(({ id_catalogo }) => id_catalogo === id)
        .map((dish) => dish.prezzo)
        .filter((price) => !isFormula(category) || (isTakeawayEntry() && price !== 0)),
    ),
  );
  const [today] = prices;
  if (ayce_formula || today === undefined || prices.size > 1 || today === prezzo_base)
    return { prezzo, prezzo_base };
  return { prezzo: exact(prezzo - prezzo_base + today), prezzo_base: today };
}

const exceedsStock = (dish: Dish, more: number) => {
  const left = stockOf(dish);
  return left !== null && unsent(({ id }) => id === dish.id_catalogo) + more > left;
};

/** Whether the table may order one more dish or drink of a formula. If not, shows why. May add missing seats first. */
function mayHaveMore(name: string, isDrink: boolean): boolean {
  const { coperti, list, byNome } = getStatoAycePOS();
  const formula = byNome[name]!;
  if (!isDrink && formula.inAttesaConsegna) return refuseRound();
  const wanted = 1 + (isDrink ? drinksOf(formula) : newFoodOf(name));
  if (wanted <= formula.postiEffettivi) return true;
  if (formula.postiDb > 0 || wanted > mostSeats(formula, list, coperti, 0))
    return isDrink ? refuseDrinks(formula) : refuseFood(formula);
  raiseSeats(formula, wanted);
  return true;
}

/** Whether "+" may add a portion to an order line. Unlike a tap on the dish, it adds no formula seats. */
function mayAddToLine(line: OrderLine): boolean {
  const isDrink = line.is_ayce_drink_inclusa === true;
  if (isTakeawayEntry() || !line.ayce_formula || !(line.is_ayce_item || isDrink)) return true;
  const formula = getStatoAycePOS().byNome[line.ayce_formula];
  if (!formula) return true;
  if (!isDrink && formula.inAttesaConsegna) return refuseRound();
  const wanted = 1 + (isDrink ? drinksOf(formula) : newFoodOf(formula.nome));
  return wanted <= formula.postiEffettivi || refuseLine(formula, isDrink);
}
