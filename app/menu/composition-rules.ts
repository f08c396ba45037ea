import type { ChoiceGroup, ComposedDish } from '../ordering/composed';
import type { Category } from '../ordering/menu';
import { spoken } from '../shell/dictionary';
import { typedAmount, typedCount } from './typed-numbers';

/** The initial settings of a composed dish. */
export const newComposition = (): ComposedDish => ({
  attivo: true,
  max_inclusi: 4,
  min_obbligatori: 0,
  prezzo_extra_oltre: 0,
  gruppi: [{ nome: 'Scegli gli ingredienti', max_scelte: 0, opzioni: [] }],
});

/** A copy of a dish's choices, for editing. If the number of included choices is 0 or unknown, it becomes 4. */
export const editableCopy = (dish: ComposedDish): ComposedDish => ({
  ...structuredClone(dish),
  max_inclusi: dish.max_inclusi || 4,
});

interface Entered {
  isOn: boolean;
  included: string;
  least: string;
  beyond: string;
}

/**
 * Converts what the user has entered to what the menu stores. Leaves out empty groups, and switches the choices off if
 * no group is left.
 */
export function compositionToStore(entered: Entered, groups: ChoiceGroup[]): ComposedDish {
  // Copy the groups: the user may go on editing them during the save.
  const gruppi = structuredClone(groups)
    .filter(({ opzioni }) => opzioni.length)
    .map(({ nome, max_scelte, opzioni }) => ({ nome: nome.trim() || 'Opzioni', max_scelte, opzioni }));
  return {
    attivo: entered.isOn && gruppi.length > 0,
    max_inclusi: typedCount(entered.included, 1),
    min_obbligatori: typedCount(entered.least),
    prezzo_extra_oltre: typedAmount(entered.beyond),
    gruppi,
  };
}

/** How many choices can be selected at most. Extra ones are only possible if they have a price. */
const mostChoices = ({ gruppi, max_inclusi, prezzo_extra_oltre }: ComposedDish) => {
  const offered = gruppi.map(({ max_scelte, opzioni }) => Math.min(max_scelte || Infinity, opzioni.length));
  const all = offered.reduce((sum, count) => sum + count, 0);
  return prezzo_extra_oltre > 0 ? all : Math.min(all, max_inclusi);
};

/** Why the dish cannot be composed. `too many`: it requires more choices than can be selected. */
export function problemOf(dish: ComposedDish): 'empty' | 'off' | 'too many' | undefined {
  if (!dish.gruppi.length) return 'empty';
  if (!dish.attivo) return 'off';
  return dish.min_obbligatori > mostChoices(dish) ? 'too many' : undefined;
}

/** Other dishes whose groups can be copied. */
export const composedDishes = (menu: Category[], except: { category: number; position: number }) =>
  menu.flatMap(({ nome, prodotti }, category) =>
    prodotti.flatMap((dish, position) => {
      const isItself = category === except.category && position === except.position;
      const { componibile } = dish;
      return componibile?.attivo && componibile.gruppi.length && !isItself
        ? {
            name: `${nome} → ${dish.nome} (${componibile.gruppi.length} ${spoken('gruppi', 'groups')})`,
            componibile,
          }
        : [];
    }),
  );
