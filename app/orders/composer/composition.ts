import { asPrice } from '../../ground/stored';
import {
  type Choice,
  type ComposedDish,
  calcolaPrezzoComponibile,
  type DishToCompose,
  extrasOfChoices,
  isChosen,
} from '../../ordering/composed';
import type { OrderLine } from '../../ordering/order';

const EXTRA_SUFFIX = / \(Extra\)$/;

/** The whole note of an order line, including ingredients to be left out. */
export const noteOf = ({ note, noteLibere }: OrderLine) => note || noteLibere || '';

/** Returns the extras that were added to a composed dish. The same list also contains the dish's choices. */
const otherExtras = ({ extra_aggiunti = [] }: Partial<OrderLine>) =>
  extra_aggiunti.filter(({ is_componibile_opt }) => !is_componibile_opt);

/** Reads the choices of a composed dish from its order line. */
export const choicesOf = ({ extra_aggiunti = [] }: Partial<OrderLine>): Choice[] =>
  extra_aggiunti
    .filter(({ is_componibile_opt }) => is_componibile_opt)
    .map(({ id_catalogo, nome, supplemento_base, gruppo }) => ({
      id_catalogo,
      nome: nome.replace(EXTRA_SUFFIX, ''),
      supplemento: asPrice(supplemento_base) ?? 0,
      gruppo: gruppo ?? '',
    }));

/** Adds those choices of an order line that the menu no longer offers, so that the user can remove them. */
export function withFormerChoices(dish: ComposedDish, choices: Choice[]): ComposedDish {
  const former = choices.filter(
    (choice) =>
      !dish.gruppi.some((group) => group.opzioni.some((option) => isChosen([choice], group, option))),
  );
  const groups = [...new Set(former.map(({ gruppo }) => gruppo))].map((nome) => ({
    nome,
    max_scelte: 0,
    opzioni: former.filter(({ gruppo }) => gruppo === nome),
  }));
  return { ...dish, gruppi: [...dish.gruppi, ...groups] };
}

/** Whether the choices of an order line are unchanged: it then keeps its price, even if the menu has changed. */
export function isAsBefore(choices: Choice[], line: Partial<OrderLine>): line is OrderLine {
  if (line.prezzo === undefined) return false;
  const before = choicesOf(line);
  return (
    choices.length === before.length &&
    choices.every(
      ({ id_catalogo, gruppo }, place) =>
        id_catalogo === before[place]!.id_catalogo && gruppo === before[place]!.gruppo,
    )
  );
}

/** Price of a portion with these choices. */
export const priceOf = (dish: DishToCompose, choices: Choice[], line: Partial<OrderLine> = {}) =>
  isAsBefore(choices, line)
    ? line.prezzo
    : otherExtras(line).reduce(
        (sum, { prezzo }) => sum + prezzo,
        calcolaPrezzoComponibile(dish.prezzo_base, dish.componibile, choices).totale,
      );

/** The fields of an order line with these choices and this note. `line` is the existing order line, if any. */
export const composed = (
  dish: DishToCompose,
  choices: Choice[],
  note: string,
  line: Partial<OrderLine> = {},
): Pick<OrderLine, 'prezzo' | 'note' | 'noteLibere' | 'extra_aggiunti'> => ({
  prezzo: priceOf(dish, choices, line),
  note,
  noteLibere: note,
  extra_aggiunti: isAsBefore(choices, line)
    ? (line.extra_aggiunti ?? [])
    : [...extrasOfChoices(dish.componibile, choices), ...otherExtras(line)],
});
