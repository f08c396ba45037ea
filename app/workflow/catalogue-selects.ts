import { offerProducts } from '../goods/product-options';
import { catalogue, categoriesOf } from '../goods/product-record';
import { refill } from '../ground/page';
import { spoken } from '../shell/dictionary';

/** Offers the catalogue wherever one of its products is chosen. */
export async function loadGlobalProductsForDropdown() {
  if (!catalogue.records.length)
    offer(spoken('-- Caricamento catalogo in corso... --', '-- Loading the catalogue... --'));
  try {
    await catalogue.follow();
    offerCatalogue();
  } catch (error) {
    console.warn('Catalogue:', error);
    offer(spoken('-- Errore caricamento dal Server --', '-- The server could not be read --'));
  }
}

export function offerCatalogue() {
  offer(spoken('-- Seleziona Prodotto dal Master --', '-- Choose a Product --'));
  refill('prod-new-category', [
    ['', spoken('-- Seleziona Categoria --', '-- Choose a Category --')],
    ...categoriesOf(catalogue.records).map((category) => [category, category] as const),
  ]);
}

const offer = (invitation: string) => {
  for (const id of ['prod-new-select', 'alg-link-warehouse'])
    offerProducts(id, invitation, catalogue.records);
};
