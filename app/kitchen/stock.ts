import { typedLeading } from '../ground/numbers';
import type { Category, Dish } from '../ordering/menu';

/**
 * The stored menu with another stock of one dish, in all categories that have it: a sale looks at each of them, and is refused where one
 * says that it has run out.
 */
export function withStock(menu: Category[], dish: string, stock: number | null): Category[] {
  const stocked = (one: Dish): Dish =>
    one.id_catalogo === dish ? { ...one, scorta_limite: stock, esaurito: stock === 0 } : one;
  return menu.map((category) => ({ ...category, prodotti: category.prodotti.map(stocked) }));
}

/** Portions as typed: whole ones. Without a number, or below zero, there is no limit. */
export function typedStock(typed: string): number | null {
  const portions = typedLeading(typed);
  return portions !== null && portions >= 0 ? portions : null;
}
