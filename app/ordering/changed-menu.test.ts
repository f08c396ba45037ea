/*
 * Checks the round trip from stored menu to editable menu and back: a change to one dish must
 * reach storage without normalising anything else.
 */
import { expect, test } from 'vitest';
import { changeableMenu } from './menu';

test('marking a dish as sold out leaves the rest of the menu as stored, even unreadable parts', () => {
  const soup = { id_catalogo: 'z', nome: 'Zuppa', prezzo: 'sei euro', nota: 'calda' };
  const category = {
    nome: 'Primi',
    prezzo_formula: 'da vedere',
    extra: ['Panna 1 euro', { nome: 'Soia', prezzo: 'un euro' }],
    prodotti: [soup, 'Risotto?', { nome: 'Pasta', prezzo: '€ 9,50' }],
  };
  const { menu, storedAs } = changeableMenu([category, 'Dolci']);
  const blocked = menu.map((one) => ({
    ...one,
    prodotti: one.prodotti.map((dish) => (dish.id_catalogo === 'z' ? { ...dish, esaurito: true } : dish)),
  }));
  // The plain-string dish and the price written as text must come back exactly as they were, as
  // must the soup's own unreadable price.
  const [, ...others] = category.prodotti;
  expect(storedAs(blocked)).toEqual([
    { ...category, prodotti: [{ ...soup, esaurito: true }, ...others] },
    'Dolci',
  ]);
});
