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
import { ADDED, courseOf, ITSELF, nextFreeCourse, type OrderLine } from '../../ordering/order';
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
  refuseRound,
  refuseShort,
  refuseSoldOut,
  refuseUnpriced,
} from './refusals';

/** As what a dish of a formula is ordered. */
export interface FormulaPart {
  kind: 'food' | 'bibita';
  formula: string;
}

/** Adds a portion of a dish to the order, unless it is sold out or the table's formula has no more of it. */
export function aggiungiAlCarrello(
  id: string,
  nome: string,
  price: number,
  kind?: FormulaPart['kind'] | null,
  formulaName?: string | null,
) {
  const found = find(id);
  const dish = found?.dish;
  if (dish && isSoldOut(dish)) return refuseSoldOut();
  if (dish && isShort(dish, 1)) return refuseShort(dish);

  const category = formulaCalled(menuOfTable(), formulaName) ?? found?.category;
  const isIncluded = Boolean(category && isFormula(category) && !isTakeawayEntry());
  const isDrink = isIncluded && (kind ?? dish?.tipo_ayce) === 'bibita';
  const formula = isIncluded ? getStatoAycePOS().byNome[category!.nome]! : undefined;
  if (formula && !mayHaveMore(formula.nome, isDrink)) return;

  const prezzo = isIncluded ? 0 : (asPrice(price) ?? 0);
  if (isUnknown(prezzo)) return refuseUnpriced(nome);
  // What a composed one costs is known once it is put together.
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

/** A dish that stands in several categories is meant as the open one has it. */
function find(id: string): { dish: Dish; category: Category } | undefined {
  const menu = menuOfTable();
  for (const category of [menu[entry.CATEGORIA_POS_ATTIVA], ...menu]) {
    const dish = category?.prodotti.find(({ id_catalogo }) => id_catalogo === id);
    if (dish) return { dish, category: category! };
  }
}

/** Whether somebody would take home for nothing what the seats of a formula pay for at a table. */
export function isFreeToTakeAway(id: string, price: number): boolean {
  const category = find(id)?.category;
  return isTakeawayEntry() && price === 0 && category !== undefined && isFormula(category);
}

/** Changes how many portions a line has. One less is always possible. */
export function modificaQtaCarrello(position: number, change: number) {
  const line = entry.CARRELLO_COMANDA[position];
  if (!line) return;
  if (change > 0) {
    const dish = dishOf(CONFIG_MENU.value, line.id);
    if (dish && isShort(dish, change)) return refuseShort(dish);
    if (!mayRaise(line)) return;
  }
  const { prezzo } = pricesToday(line);
  if (change > 0 && isUnknown(prezzo)) return refuseUnpriced(line.nome);
  if (change > 0) addOne(position, prezzo !== line.prezzo || hasEnded(position));
  else takeOne(line);
  entryChanged();
}

/** A press of "+". Where the portion went into another line, it says beside which one. */
interface Press {
  beside?: object;
}

/** All of them in turn, since the order was opened or last sent: what was sent is not taken back. */
let presses: Press[] = [];
let since = opened;

const identityOf = (line: OrderLine) => {
  line[ITSELF] ??= {};
  return line[ITSELF];
};

function addOne(position: number, isApart: boolean) {
  const line = entry.CARRELLO_COMANDA[position]!;
  if (since !== opened) [since, presses] = [opened, []];
  const press: Press = isApart ? { beside: identityOf(line) } : {};
  presses.push(press);
  const portion = { qty: 1, [ADDED]: [press] };
  entry.CARRELLO_COMANDA = isApart
    ? withPortion(entry.CARRELLO_COMANDA, { ...anotherOf(line, hasEnded(position)), ...portion })
    : entry.CARRELLO_COMANDA.map((other) => (other === line ? withMore(line, portion) : other));
}

/**
 * Takes back the last portion that "+" beside the line has added, here or in another line: what the line has besides may be served, or
 * paid. Portions that came from beside another line go next.
 */
function takeOne(line: OrderLine) {
  const lines = entry.CARRELLO_COMANDA;
  const left = since === opened ? presses : [];
  const isHere = (press: Press) => line[ADDED]?.includes(press) === true;
  // Where one of several got a note, two lines know of the press: what has been sent stays.
  const portions = unsentPortions();
  const unsentFirst = [...lines.filter((_, position) => portions[position]), ...lines];
  const holderOf = (press: Press) =>
    isHere(press) ? line : unsentFirst.find((other) => other[ADDED]?.includes(press));
  const wasHere = (press: Press) =>
    press.beside ? press.beside === identityOf(line) && holderOf(press) : isHere(press);
  const last = left.findLast(wasHere) ?? left.findLast(isHere);
  const from = (last && holderOf(last)) ?? line;
  presses = left.filter((press) => press !== last);
  entry.CARRELLO_COMANDA = lines
    .map((other) => (other === from ? { ...from, qty: from.qty - 1 } : other))
    .filter(({ qty }) => qty > 0);
}

/** One more of a dish costs what the menu says now, and comes with the next course where its own has ended. */
const anotherOf = (line: OrderLine, isEnded: boolean): OrderLine => ({
  ...withoutMarks(line),
  ...pricesToday(line),
  qty: 1,
  uscita: isEnded ? nextFreeCourse(storedOrder()) : courseOf(line),
});

/**
 * What was ordered before a new price keeps the old one. Where the dish has several, in several categories, nobody can say which of
 * them is the new one: then the old one stays. To take away, a dish of a formula has a price of its own.
 */
function pricesToday({ id, prezzo, prezzo_base, ayce_formula }: OrderLine) {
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

const isShort = (dish: Dish, more: number) => {
  const left = stockOf(dish);
  return left !== null && unsent(({ id }) => id === dish.id_catalogo) + more > left;
};

/** Whether a table may order more of a formula. Until it is sent, its seats rise with what is ordered. */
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

/** The same for one more of a line, which raises no seats. */
function mayRaise(line: OrderLine): boolean {
  const isDrink = line.is_ayce_drink_inclusa === true;
  if (isTakeawayEntry() || !line.ayce_formula || !(line.is_ayce_item || isDrink)) return true;
  const formula = getStatoAycePOS().byNome[line.ayce_formula];
  if (!formula) return true;
  if (!isDrink && formula.inAttesaConsegna) return refuseRound();
  const wanted = 1 + (isDrink ? drinksOf(formula) : newFoodOf(formula.nome));
  return wanted <= formula.postiEffettivi || refuseLine(formula, isDrink);
}
