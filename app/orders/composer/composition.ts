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

const BEYOND = / \(Extra\)$/;

/** The whole note: what a guest leaves out stands there as well. */
export const noteOf = ({ note, noteLibere }: OrderLine) => note || noteLibere || '';

/** What a line has beside its choices: guests can take the paid extras of the category as well. */
const otherExtras = ({ extra_aggiunti = [] }: Partial<OrderLine>) =>
  extra_aggiunti.filter(({ is_componibile_opt }) => !is_componibile_opt);

/** The choices of a line, as they were made. */
export const choicesOf = ({ extra_aggiunti = [] }: Partial<OrderLine>): Choice[] =>
  extra_aggiunti
    .filter(({ is_componibile_opt }) => is_componibile_opt)
    .map(({ id_catalogo, nome, supplemento_base, gruppo }) => ({
      id_catalogo,
      nome: nome.replace(BEYOND, ''),
      supplemento: asPrice(supplemento_base) ?? 0,
      gruppo: gruppo ?? '',
    }));

/**
 * The dish with the choices of a line that the menu no longer offers, in groups of their own: there they can be let go, and
 * make room for others.
 */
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

/** Whether a line is still composed as it was: then it costs what it did, whatever the menu asks by now. */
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

/** What one portion costs as it is composed. */
export const priceOf = (dish: DishToCompose, choices: Choice[], line: Partial<OrderLine> = {}) =>
  isAsBefore(choices, line)
    ? line.prezzo
    : otherExtras(line).reduce(
        (sum, { prezzo }) => sum + prezzo,
        calcolaPrezzoComponibile(dish.prezzo_base, dish.componibile, choices).totale,
      );

/** What the choices and the note make of an order line, also of one that is there already. */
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
