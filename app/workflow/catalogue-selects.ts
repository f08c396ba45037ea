import { offerProducts } from '../goods/product-options';
import { catalogue, categoriesOf } from '../goods/product-record';
import { refill } from '../ground/page';
import { spoken } from '../shell/dictionary';

/**
 * Whether a screen has needed the product dropdowns yet. Until then they stay empty: filling them is slow on a phone.
 */
let isNeeded = false;

/** Loads the catalogue into the dropdowns for products. */
export async function loadGlobalProductsForDropdown() {
  isNeeded = true;
  const answer = catalogue.follow();
  refillCatalogueSelects();
  await answer.catch((error) => console.warn('Catalogue:', error));
}

export function refillCatalogueSelects() {
  if (!isNeeded) return;
  for (const id of ['prod-new-select', 'alg-link-warehouse'])
    offerProducts(id, placeholder(), catalogue.records);
  refill('prod-new-category', [
    ['', spoken('-- Seleziona Categoria --', '-- Choose a Category --')],
    ...categoriesOf(catalogue.records).map((category) => [category, category] as const),
  ]);
}

function placeholder() {
  if (catalogue.hasFailed)
    return spoken('-- Errore caricamento dal Server --', '-- Could not load from the server --');
  return catalogue.isRead || catalogue.records.length
    ? spoken('-- Seleziona Prodotto dal Master --', '-- Product --')
    : spoken('-- Caricamento catalogo in corso... --', '-- Loading the catalogue... --');
}
