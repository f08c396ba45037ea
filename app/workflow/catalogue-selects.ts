import { offerProducts } from '../goods/product-options';
import { catalogue, categoriesOf } from '../goods/product-record';
import { refill } from '../ground/page';
import { spoken } from '../shell/dictionary';

/** Whether any of them has been opened: a phone needs a quarter of a second to offer thousands of products. */
let isOpened = false;

/** Offers the catalogue wherever one of its products is chosen. */
export async function loadGlobalProductsForDropdown() {
  isOpened = true;
  const answer = catalogue.follow();
  keepCatalogueOffered();
  await answer.catch((error) => console.warn('Catalogue:', error));
}

export function keepCatalogueOffered() {
  if (!isOpened) return;
  for (const id of ['prod-new-select', 'alg-link-warehouse'])
    offerProducts(id, invitation(), catalogue.records);
  refill('prod-new-category', [
    ['', spoken('-- Seleziona Categoria --', '-- Choose a Category --')],
    ...categoriesOf(catalogue.records).map((category) => [category, category] as const),
  ]);
}

function invitation() {
  if (catalogue.hasFailed)
    return spoken('-- Errore caricamento dal Server --', '-- Could not load from the server --');
  return catalogue.isRead || catalogue.records.length
    ? spoken('-- Seleziona Prodotto dal Master --', '-- Choose a Product --')
    : spoken('-- Caricamento catalogo in corso... --', '-- Loading the catalogue... --');
}
