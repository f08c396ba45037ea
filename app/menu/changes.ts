import type { Category, Dish } from '../ordering/menu';
import type { Extra } from '../ordering/order';

/** A category that somebody has pressed. Others may move it meanwhile, and several may have one name. */
export interface PressedCategory {
  nome: string;
  /** So many of the same name stand before it. */
  before: number;
}

export interface PressedDish {
  category: PressedCategory;
  /** Its sheet in the catalogue, which stands once in a category. */
  id: string;
}

/** A colleague has removed it. */
export class GoneMeanwhile extends Error {}

export function categoryAt(menu: Category[], position: number): PressedCategory | undefined {
  const nome = menu[position]?.nome;
  if (nome === undefined) return undefined;
  return { nome, before: menu.slice(0, position).filter((other) => other.nome === nome).length };
}

export function dishAt(menu: Category[], category: number, position: number): PressedDish | undefined {
  const pressed = categoryAt(menu, category);
  const dish = menu[category]?.prodotti[position];
  return pressed && dish && { category: pressed, id: dish.id_catalogo };
}

/** Where a category stands by now; -1 when it is gone. */
export function placeOf(menu: Category[], { nome, before }: PressedCategory): number {
  const places = menu.flatMap((category, place) => (category.nome === nome ? place : []));
  return places[before] ?? -1;
}

export const placeOfDish = (menu: Category[], { category, id }: PressedDish): number =>
  menu[placeOf(menu, category)]?.prodotti.findIndex(({ id_catalogo }) => id_catalogo === id) ?? -1;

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

/** Adds a dish, unless a colleague has put the same one there. */
export const withNewDish = (menu: Category[], pressed: PressedCategory, dish: Dish) =>
  withCategory(menu, pressed, ({ prodotti }) => ({
    prodotti: prodotti.some(({ id_catalogo }) => id_catalogo === dish.id_catalogo)
      ? prodotti
      : [...prodotti, dish],
  }));

/** The stored extras with what somebody has added, removed or priced anew since the list was opened. */
export function mergedExtras(stored: Extra[], opened: Extra[], edited: Extra[]): Extra[] {
  const known = (extras: Extra[], { id_catalogo }: Extra) =>
    extras.find((extra) => extra.id_catalogo === id_catalogo);
  return [
    ...stored.flatMap((extra) => {
      const [mine, before] = [known(edited, extra), known(opened, extra)];
      if (!mine) return before ? [] : extra;
      return mine.prezzo === before?.prezzo ? extra : mine;
    }),
    ...edited.filter((extra) => !known(opened, extra) && !known(stored, extra)),
  ];
}
