import { catalogue, categoriesOf, type Product } from '../goods/product-record';
import { element, refill } from '../ground/page';
import { spoken } from '../shell/dictionary';

/** Offers the catalogue wherever one of its products is chosen. */
export async function loadGlobalProductsForDropdown() {
  if (!catalogue.records.length)
    offerProducts(spoken('-- Caricamento catalogo in corso... --', '-- Loading the catalogue... --'));
  try {
    await catalogue.follow();
    offerCatalogue();
  } catch (error) {
    console.warn('Catalogue:', error);
    offerProducts(spoken('-- Errore caricamento dal Server --', '-- The server could not be read --'));
  }
}

export function offerCatalogue() {
  const products = catalogue.records;
  offerProducts(
    spoken('-- Seleziona Prodotto dal Master --', '-- Choose a Product --'),
    byCategory(products),
  );
  refill('prod-new-category', [
    ['', spoken('-- Seleziona Categoria --', '-- Choose a Category --')],
    ...categoriesOf(products).map((category) => [category, category] as const),
  ]);
}

const categoryOf = ({ category }: Product) => category || 'Varie';

const byCategory = (products: readonly Product[]) =>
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
