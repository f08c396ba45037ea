import {
  type Choice,
  type ComposedDish,
  calcolaPrezzoComponibile,
  extrasOfChoices,
} from '../ordering/composed';
import { INCLUDED_DRINK } from '../ordering/formulas';
import { mayJoin } from '../ordering/lines';
import { type Category, type Dish, stockOf } from '../ordering/menu';
import type { Extra, OrderLine } from '../ordering/order';

/** The dish that the guest is customising. Later changes of the menu do not affect it. */
export interface CustomDish
  extends Required<
    Pick<
      OrderLine,
      | 'id'
      | 'nome'
      | 'prezzo_base'
      | 'is_ayce_item'
      | 'is_ayce_drink_inclusa'
      | 'ayce_partita'
      | 'ayce_formula'
    >
  > {
  idxCat: number;
  idxProd: number;
  scorta_limite: number | null;
  /**
   * `removable`: ingredients that can be left out. `senzaSet`: those that the guest leaves out, in the order of taps.
   */
  removable: string[];
  senzaSet: Set<string>;
  /** `extraList`: the category's extras. `extraSet`: the positions of those that the guest has chosen. */
  extraList: Extra[];
  extraSet: Set<number>;
  componibile: ComposedDish | null;
  compSelected: Choice[];
}

/** Returns a dish for which the guest has not chosen anything yet. In a formula its base price is 0. */
export function beginDish(
  dish: Dish,
  category: Category,
  isInFormula: boolean,
  ingredients: string[],
): Omit<CustomDish, 'idxCat' | 'idxProd'> {
  const isDrink = isInFormula && dish.tipo_ayce === 'bibita';
  return {
    id: dish.id_catalogo,
    nome: dish.nome,
    prezzo_base: isInFormula ? 0 : dish.prezzo,
    is_ayce_item: isInFormula && !isDrink,
    is_ayce_drink_inclusa: isDrink,
    ayce_partita: isInFormula ? category.partita : null,
    ayce_formula: isInFormula ? category.nome : null,
    scorta_limite: stockOf(dish),
    removable: ingredients.filter((name) => !dish.ingredienti_essenziali?.includes(name)),
    senzaSet: new Set(),
    extraList: category.extra ?? [],
    extraSet: new Set(),
    componibile: dish.componibile?.attivo ? structuredClone(dish.componibile) : null,
    compSelected: [],
  };
}

const chosenExtras = ({ extraList, extraSet }: CustomDish): Extra[] =>
  [...extraSet].map((place) => {
    const { id_catalogo, nome, prezzo } = extraList[place]!;
    return { id_catalogo, nome, prezzo };
  });

/** Price per portion, extras included. */
export const unitPrice = (dish: CustomDish) =>
  chosenExtras(dish).reduce(
    (sum, { prezzo }) => sum + prezzo,
    calcolaPrezzoComponibile(dish.prezzo_base, dish.componibile, dish.compSelected).totale,
  );

/** Converts one portion into an order line. */
export function lineOf(dish: CustomDish, typedNote: string): OrderLine {
  const { componibile, compSelected, senzaSet, is_ayce_drink_inclusa } = dish;
  const note = [
    ...(is_ayce_drink_inclusa ? [INCLUDED_DRINK] : []),
    ...[...senzaSet].map((ingredient) => `Senza ${ingredient}`),
    ...(typedNote.trim() ? [typedNote.trim()] : []),
  ].join(' | ');
  return {
    id: dish.id,
    nome: dish.nome,
    prezzo_base: dish.prezzo_base,
    prezzo: unitPrice(dish),
    qty: 1,
    note,
    extra_aggiunti: [
      ...(componibile ? extrasOfChoices(componibile, compSelected) : []),
      ...chosenExtras(dish),
    ],
    uscita: 1,
    is_ayce_item: dish.is_ayce_item,
    is_ayce_drink_inclusa,
    ayce_partita: dish.ayce_partita,
    ayce_formula: dish.ayce_formula,
  };
}

/** Adds a portion to the first equal line of the cart, or at the end. */
export function withOneMore(cart: OrderLine[], portion: OrderLine): OrderLine[] {
  const like = cart.findIndex((line) => mayJoin(portion, line));
  return like < 0
    ? [...cart, portion]
    : cart.map((line, place) => (place === like ? { ...line, qty: line.qty + 1 } : line));
}
