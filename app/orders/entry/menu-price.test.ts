import { expect, test } from 'vitest';
import { menuFrom } from '../../ordering/menu';
import { linesFrom, orderFrom } from '../../ordering/order';
import { higherMenuPrice, higherSeatPrice } from './menu-price';

const MENU = menuFrom([
  { nome: 'Cena', prodotti: [{ id_catalogo: 'pasta', prezzo: 12 }] },
  { nome: 'Pranzo', prodotti: [{ id_catalogo: 'pasta', prezzo: 10 }] },
  { nome: 'Sushi', is_ayce: true, prezzo_formula: 25, prodotti: [{ id_catalogo: 'roll', prezzo: 5 }] },
]);

test('The staff hear of a price below that of the menu, which a phone may have written', () => {
  const seated = orderFrom({ formula_ayce: { Sushi: { posti: 2, prezzo_unitario: 0.01 } } });
  const cases: [line: object, order: typeof seated | undefined, asked: number | undefined][] = [
    [{ id: 'pasta', prezzo: 0.01 }, undefined, 10],
    [{ id: 'pasta', prezzo: 10 }, undefined, undefined],
    [{ id: 'pasta', prezzo: 14 }, undefined, undefined],
    [{ id: 'pane', prezzo: 0 }, undefined, undefined],
    [{ id: 'roll', prezzo: 0, is_ayce_item: true }, seated, undefined],
    [{ id: 'roll', prezzo: 0, is_ayce_item: true }, orderFrom({}), 5],
  ];
  for (const [line, order, asked] of cases)
    expect(higherMenuPrice(linesFrom([line])[0]!, MENU, order), JSON.stringify(line)).toBe(asked);
  expect(higherSeatPrice('Sushi', 0.01, MENU)).toBe(25);
  expect(higherSeatPrice('Sushi', 25, MENU)).toBeUndefined();
  expect(higherSeatPrice('Pizza', 5, MENU)).toBeUndefined();
});
