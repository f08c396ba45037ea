import { asEntries, asMap, asName, asNumber, asPrice } from '../ground/stored';
import type { Extra, OrderLine } from './order';

/** A raw material that guests can choose. Its `supplemento` is charged even if the dish's price includes the choice. */
export interface Option {
  id_catalogo: string;
  nome: string;
  supplemento: number;
}

export interface ChoiceGroup {
  /** The group's name. The choices in an order refer to their group by this name. */
  nome: string;
  /** How many options of this group a guest may choose. 0 means no limit. */
  max_scelte: number;
  opzioni: Option[];
}

/** A dish that the guest composes when ordering. */
export interface ComposedDish {
  attivo: boolean;
  /** How many choices the dish's price includes. */
  max_inclusi: number;
  min_obbligatori: number;
  /** Price of each choice beyond `max_inclusi`. 0 means that no more are allowed. */
  prezzo_extra_oltre: number;
  gruppi: ChoiceGroup[];
}

/** A composed dish to order, either new or from an existing line. */
export type DishToCompose = Pick<OrderLine, 'id' | 'nome' | 'prezzo_base'> &
  Required<
    Pick<OrderLine, 'uscita' | 'is_ayce_item' | 'is_ayce_drink_inclusa' | 'ayce_partita' | 'ayce_formula'>
  > & { componibile: ComposedDish };

/**
 * A guest's choice in a composed dish. Choices stay in the order in which they were made, since the last ones can cost
 * extra.
 */
export type Choice = Option & { gruppo: string };

export function composedFrom(stored: unknown): ComposedDish | undefined {
  const dish = asMap<ComposedDish>(stored);
  return (
    dish && {
      ...dish,
      attivo: dish.attivo === true && dish.gruppi !== null && typeof dish.gruppi === 'object',
      max_inclusi: wholeFrom(dish.max_inclusi),
      min_obbligatori: wholeFrom(dish.min_obbligatori),
      prezzo_extra_oltre: amountFrom(dish.prezzo_extra_oltre),
      gruppi: mapsIn<ChoiceGroup>(dish.gruppi).map((group) => ({
        ...group,
        nome: asName(group.nome),
        max_scelte: wholeFrom(group.max_scelte),
        opzioni: mapsIn<Option>(group.opzioni).map((option) => ({
          ...option,
          id_catalogo: asName(option.id_catalogo),
          nome: asName(option.nome),
          supplemento: amountFrom(option.supplemento),
        })),
      })),
    }
  );
}

const mapsIn = <T extends object>(stored: unknown): T[] => asEntries(stored, asMap<T>);

/** Unreadable amounts stay `NaN`. */
const amountFrom = (stored: unknown) => Math.max(0, asPrice(stored) ?? 0);
const wholeFrom = (stored: unknown) => Math.trunc(amountFrom(stored));

/** The price of a composed dish, and the surcharges in it. */
export function calcolaPrezzoComponibile(
  basePrice: number,
  dish: ComposedDish | null | undefined,
  choices: Pick<Option, 'supplemento'>[],
) {
  const base = asNumber(basePrice) ?? 0;
  if (!dish?.attivo || choices.length === 0)
    return { totale: base, extraOltreCount: 0, extraOltreEuro: 0, supplementiEuro: 0 };
  const supplementiEuro = choices.reduce((sum, { supplemento }) => sum + amountFrom(supplemento), 0);
  const extraOltreCount = Math.max(0, choices.length - wholeFrom(dish.max_inclusi));
  const extraOltreEuro = extraOltreCount * amountFrom(dish.prezzo_extra_oltre);
  return {
    totale: base + supplementiEuro + extraOltreEuro,
    extraOltreCount,
    extraOltreEuro,
    supplementiEuro,
  };
}

/**
 * Converts choices into extras of an order line. Their prices add up to the surcharge in `calcolaPrezzoComponibile`.
 */
export const extrasOfChoices = (dish: ComposedDish, choices: Choice[]): Extra[] =>
  choices.map(({ id_catalogo, nome, supplemento, gruppo }, place) => {
    const isBeyond = place >= dish.max_inclusi;
    return {
      id_catalogo,
      nome: isBeyond ? `${nome} (Extra)` : nome,
      prezzo: supplemento + (isBeyond ? dish.prezzo_extra_oltre : 0),
      supplemento_base: supplemento,
      gruppo,
      is_componibile_opt: true,
    };
  });

/** Whether an option is chosen in this group. Other groups can offer the same raw material. */
export const isChosen = (choices: Choice[], group: ChoiceGroup, option: Option) =>
  choices.some(({ id_catalogo, gruppo }) => id_catalogo === option.id_catalogo && gruppo === group.nome);

export const chosenIn = (choices: Choice[], group: ChoiceGroup) =>
  choices.filter(({ gruppo }) => gruppo === group.nome).length;

/** Returns the limit that prevents another choice in a group of options, if any: the group's own, or the dish's. */
export function limitReached(
  dish: ComposedDish,
  choices: Choice[],
  group: ChoiceGroup,
): 'group' | 'dish' | undefined {
  if (group.max_scelte > 0 && chosenIn(choices, group) >= group.max_scelte) return 'group';
  return dish.prezzo_extra_oltre <= 0 && choices.length >= dish.max_inclusi ? 'dish' : undefined;
}

/** Toggles an option: removes it if it was chosen, or else adds it at the end. */
export const withOption = (choices: Choice[], group: ChoiceGroup, option: Option): Choice[] =>
  isChosen(choices, group, option)
    ? choices.filter(({ id_catalogo, gruppo }) => id_catalogo !== option.id_catalogo || gruppo !== group.nome)
    : [...choices, { ...option, gruppo: group.nome }];
