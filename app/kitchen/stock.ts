import { typedLeading } from '../ground/numbers';
import type { Category, Dish } from '../ordering/menu';

/**
 * Sets the stock of a dish in all categories that contain it: if one of them still says "sold out", the dish cannot be
 * ordered.
 */
export function withStock(menu: Category[], dish: string, stock: number | null): Category[] {
  const stocked = (one: Dish): Dish =>
    one.id_catalogo === dish ? { ...one, scorta_limite: stock, esaurito: stock === 0 } : one;
  return menu.map((category) => ({ ...category, prodotti: category.prodotti.map(stocked) }));
}

/** Parses a number of portions, and ignores decimals. An empty, unreadable or negative number means no limit. */
export function typedStock(typed: string): number | null {
  const portions = typedLeading(typed);
  return portions !== null && portions >= 0 ? portions : null;
}
