import type { ChoiceGroup, ComposedDish } from '../ordering/composed';
import type { Category } from '../ordering/menu';
import { spoken } from '../shell/dictionary';
import { typedAmount, typedCount } from './typed';

/** What a dish that was never composed begins with. */
export const newComposition = (): ComposedDish => ({
  attivo: true,
  max_inclusi: 4,
  min_obbligatori: 0,
  prezzo_extra_oltre: 0,
  gruppi: [{ nome: 'Scegli gli ingredienti', max_scelte: 0, opzioni: [] }],
});

/** A copy to be edited. One that includes nothing was never finished. */
export const editable = (dish: ComposedDish): ComposedDish => ({
  ...structuredClone(dish),
  max_inclusi: dish.max_inclusi || 4,
});

interface Entered {
  isOn: boolean;
  included: string;
  least: string;
  beyond: string;
}

/** What is stored: without groups that offer nothing, and off when none is left. */
export function compositionToStore(entered: Entered, groups: ChoiceGroup[]): ComposedDish {
  // A copy: somebody may go on editing while it is saved.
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

/** The most that the limits of a dish let anybody choose. */
const mostChoices = ({ gruppi, max_inclusi, prezzo_extra_oltre }: ComposedDish) => {
  const offered = gruppi.map(({ max_scelte, opzioni }) => Math.min(max_scelte || Infinity, opzioni.length));
  const all = offered.reduce((sum, count) => sum + count, 0);
  return prezzo_extra_oltre > 0 ? all : Math.min(all, max_inclusi);
};

/** Why nobody can put a dish together as it is stored: it has nothing to choose, is switched off, or asks for more than there is. */
export function hindranceOf(dish: ComposedDish): 'empty' | 'off' | 'too many' | undefined {
  if (!dish.gruppi.length) return 'empty';
  if (!dish.attivo) return 'off';
  return dish.min_obbligatori > mostChoices(dish) ? 'too many' : undefined;
}

/** The other dishes of the menu whose groups can be taken over. */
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
