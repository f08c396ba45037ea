import { typedWhole } from '../ground/numbers';
import type { Category, Dish } from '../ordering/menu';

/** A dish by what it is: its place may have changed on the server. */
interface StockedDish {
  category: string;
  dish: string;
}

/** The stored menu with another stock of one dish. Nothing changes where the dish is gone. */
export function withStock(menu: Category[], { category, dish }: StockedDish, stock: number | null) {
  const holder = menu.find(
    ({ nome, prodotti }) => nome === category && prodotti.some(({ id_catalogo }) => id_catalogo === dish),
  );
  const stocked = (one: Dish): Dish =>
    one.id_catalogo === dish ? { ...one, scorta_limite: stock, esaurito: stock === 0 } : one;
  return menu.map((one) => (one === holder ? { ...one, prodotti: one.prodotti.map(stocked) } : one));
}

/** Portions as typed: whole ones. Without a number, or below zero, there is no limit. */
export function typedStock(typed: string): number | null {
  const portions = typedWhole(typed);
  return portions !== null && portions >= 0 ? portions : null;
}
