import { followCatalogue, GLOBAL_PRODUCTS_CACHE, type Product } from '../goods/product-record';
import { element, refill } from '../ground/page';
import { spoken } from '../shell/dictionary';

/** Offers the catalogue wherever one of its products is chosen. */
export async function loadGlobalProductsForDropdown() {
  if (!GLOBAL_PRODUCTS_CACHE.length)
    offerProducts(spoken('-- Caricamento catalogo in corso... --', '-- Loading the catalogue... --'));
  try {
    await followCatalogue();
    offerCatalogue();
  } catch (error) {
    console.warn('Catalogue:', error);
    offerProducts(spoken('-- Errore caricamento dal Server --', '-- The server could not be read --'));
  }
}

export function offerCatalogue() {
  const products = GLOBAL_PRODUCTS_CACHE;
  offerProducts(
    spoken('-- Seleziona Prodotto dal Master --', '-- Choose a Product --'),
    byCategory(products),
  );
  const categories = [...new Set(products.map(({ category }) => category.trim()).filter(Boolean))].sort();
  refill('prod-new-category', [
    ['', spoken('-- Seleziona Categoria --', '-- Choose a Category --')],
    ...categories.map((category) => [category, category] as const),
  ]);
}

const categoryOf = ({ category }: Product) => category || 'Varie';

const byCategory = (products: Product[]) =>
  [...new Set(products.map(categoryOf))]
    .sort()
    .map((category) => ({ category, members: products.filter((one) => categoryOf(one) === category) }));

function offerProducts(first: string, groups: ReturnType<typeof byCategory> = []) {
  for (const id of ['prod-new-select', 'alg-link-warehouse']) {
    const select = element<HTMLSelectElement>(id);
    const chosen = select?.value;
    select?.replaceChildren(
      new Option(first, ''),
      ...groups.map(({ category, members }) => {
        const group = document.createElement('optgroup');
        group.label = `📂 ${category.toUpperCase()}`;
        group.append(...members.map((product) => optionOf(product, chosen)));
        return group;
      }),
    );
  }
}

function optionOf({ code, name, um1 }: Product, chosen?: string) {
  const isChosen = code === chosen;
  return new Option(`[${code}] ${name} (${um1})`, code, isChosen, isChosen);
}
