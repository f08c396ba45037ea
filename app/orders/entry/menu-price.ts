import type { Category } from '../../ordering/menu';
import type { Order, OrderLine } from '../../ordering/order';

/**
 * What the menu asks for a dish that was ordered for less. The price of an order is what a guest's phone has written there,
 * and anybody can let it write another one. A dish may have several prices, in several categories: the lowest counts.
 */
export function higherMenuPrice(
  { id, prezzo, is_ayce_item, is_ayce_drink_inclusa }: OrderLine,
  menu: Category[],
  order?: Pick<Order, 'formula_ayce'>,
): number | undefined {
  const isSeated = Object.values(order?.formula_ayce ?? {}).some(({ posti }) => posti > 0);
  if ((is_ayce_item || is_ayce_drink_inclusa) && isSeated) return;
  let asked = Number.POSITIVE_INFINITY;
  for (const { prodotti } of menu)
    for (const dish of prodotti) if (dish.id_catalogo === id) asked = Math.min(asked, dish.prezzo);
  return prezzo < asked && asked < Number.POSITIVE_INFINITY ? asked : undefined;
}

/** The same of a formula's seats. */
export function higherSeatPrice(nome: string, prezzo: number, menu: Category[]): number | undefined {
  const asked = menu.find((category) => category.is_ayce === true && category.nome === nome)?.prezzo_formula;
  return asked !== undefined && prezzo < asked ? asked : undefined;
}
