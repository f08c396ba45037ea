import type { Category, Dish } from '../ordering/menu';
import type { Extra } from '../ordering/order';
import { spoken } from '../shell/dictionary';

/** The category that the user pressed, and the menu at that time: a colleague may move or rename it meanwhile. */
export interface PressedCategory {
  menu: Category[];
  position: number;
}

export interface PressedDish {
  category: PressedCategory;
  /** ID of the dish's allergen sheet. In older menus, two dishes of a category can have the same one. */
  id: string;
  nome: string;
}

export class GoneMeanwhile extends Error {
  constructor() {
    super(spoken('Un collega lo ha eliminato nel frattempo.', 'A colleague has removed it meanwhile.'));
  }
}

/** Throws if a change gives two formulas the same name, unless two shared one before: orders refer to these names. */
export function rejectDuplicateFormulas(before: Category[], after: Category[]): Category[] {
  const duplicate = duplicateIn(after);
  if (duplicate === undefined || duplicateIn(before) !== undefined) return after;
  throw new Error(
    spoken(
      `Un'altra formula si chiama già "${duplicate}".`,
      `Another set menu is called "${duplicate}" already.`,
    ),
  );
}

function duplicateIn(menu: Category[]): string | undefined {
  const names = menu.filter(({ is_ayce }) => is_ayce === true).map(({ nome }) => nome);
  return names.find((name, place) => names.indexOf(name) < place);
}

export const categoryAt = (menu: Category[], position: number): PressedCategory | undefined =>
  menu[position] && { menu, position };

export function dishAt(menu: Category[], category: number, position: number): PressedDish | undefined {
  const pressed = categoryAt(menu, category);
  const dish = menu[category]?.prodotti[position];
  return pressed && dish && { category: pressed, id: dish.id_catalogo, nome: dish.nome };
}

const placesIn = (menu: Category[], isWanted: (category: Category) => boolean) =>
  menu.flatMap((category, place) => (isWanted(category) ? place : []));

/** The category's current position, or -1 if it is gone or cannot be identified. */
export function placeOf(menu: Category[], { menu: seen, position }: PressedCategory): number {
  const pressed = seen[position]!;
  const hasSameName = ({ nome }: Category) => nome === pressed.nome;
  const [before, now] = [placesIn(seen, hasSameName), placesIn(menu, hasSameName)];
  if (now.length >= before.length) return now[before.indexOf(position)]!;

  const dishes = idsOf(pressed);
  const hasSameDishes = (category: Category) => idsOf(category) === dishes;
  const isRenamed = ({ nome, prodotti }: Category) =>
    prodotti.length > 0 && seen.every((category) => category.nome !== nome);
  const found = placesIn(
    menu,
    (category) => hasSameDishes(category) && (hasSameName(category) || isRenamed(category)),
  );
  const isOnlyOne =
    placesIn(seen, (category) => hasSameDishes(category) && hasSameName(category)).length === 1;
  return isOnlyOne && found.length === 1 ? found[0]! : -1;
}

const idsOf = ({ prodotti }: Category) => JSON.stringify(prodotti.map(({ id_catalogo }) => id_catalogo));

export const placeOfDish = (menu: Category[], { category, id, nome }: PressedDish): number =>
  menu[placeOf(menu, category)]?.prodotti.findIndex(
    (dish) => dish.id_catalogo === id && dish.nome === nome,
  ) ?? -1;

function existing(place: number) {
  if (place < 0) throw new GoneMeanwhile();
  return place;
}

export function withCategory(
  menu: Category[],
  pressed: PressedCategory,
  change: (category: Category) => Partial<Category>,
): Category[] {
  const place = existing(placeOf(menu, pressed));
  return menu.with(place, { ...menu[place]!, ...change(menu[place]!) });
}

export const withoutCategory = (menu: Category[], pressed: PressedCategory) =>
  menu.toSpliced(existing(placeOf(menu, pressed)), 1);

export const withDish = (menu: Category[], pressed: PressedDish, change: (dish: Dish) => Partial<Dish>) =>
  withCategory(menu, pressed.category, ({ prodotti }) => {
    const place = existing(placeOfDish(menu, pressed));
    return { prodotti: prodotti.with(place, { ...prodotti[place]!, ...change(prodotti[place]!) }) };
  });

export const withoutDish = (menu: Category[], pressed: PressedDish) =>
  withCategory(menu, pressed.category, ({ prodotti }) => ({
    prodotti: prodotti.toSpliced(existing(placeOfDish(menu, pressed)), 1),
  }));

/** Adds a dish, unless a colleague has already added it. */
export const withNewDish = (menu: Category[], pressed: PressedCategory, dish: Dish) =>
  withCategory(menu, pressed, ({ prodotti }) => ({
    prodotti: prodotti.some(({ id_catalogo }) => id_catalogo === dish.id_catalogo)
      ? prodotti
      : [...prodotti, dish],
  }));

/** Applies the user's changes to the stored extras: a colleague may have edited them, too. */
export function mergedExtras(stored: Extra[], opened: Extra[], edited: Extra[]): Extra[] {
  const known = (extras: Extra[], { id_catalogo, nome }: Extra) =>
    extras.find((extra) => extra.id_catalogo === id_catalogo && extra.nome === nome);
  return [
    ...stored.flatMap((extra) => {
      const [mine, before] = [known(edited, extra), known(opened, extra)];
      if (!mine) return before ? [] : extra;
      return mine.prezzo === before?.prezzo ? extra : mine;
    }),
    ...edited.filter((extra) => !known(opened, extra) && !known(stored, extra)),
  ];
}
