import { expect, test } from 'vitest';
import { menuFrom } from '../ordering/menu';
import { orderFrom } from '../ordering/order';
import { doubtsAbout } from '../ordering/price-check';
import { beginDish, type CustomDish, lineOf } from './custom-dish';
import { guestOrder } from './guest-order';

const option = (id_catalogo: string, supplemento: number) => ({
  id_catalogo,
  nome: id_catalogo,
  supplemento,
});
const MENU = menuFrom([
  {
    nome: 'Cena',
    prodotti: [
      { id_catalogo: 'pasta', nome: 'Pasta', prezzo: 12 },
      { id_catalogo: 'lobster', nome: 'Aragosta', prezzo: 45 },
      { id_catalogo: 'bread', nome: 'Pane', prezzo: 2 },
      {
        id_catalogo: 'bowl',
        nome: 'Bowl',
        prezzo: 9.1,
        componibile: {
          attivo: true,
          max_inclusi: 1,
          prezzo_extra_oltre: 1.2,
          gruppi: [{ nome: 'Base', opzioni: [option('rice', 0), option('tuna', 2.3)] }],
        },
      },
    ],
    extra: [
      { id_catalogo: 'truffle', nome: 'Tartufo', prezzo: 5.7 },
      { id_catalogo: 'custom_1', nome: 'Integrale', prezzo: 1 },
    ],
  },
  { nome: 'Pranzo', prodotti: [{ id_catalogo: 'pasta', nome: 'Pasta', prezzo: 10 }] },
  {
    nome: 'Sushi',
    partita: 'speciale_1',
    is_ayce: true,
    prezzo_formula: 25,
    prodotti: [
      { id_catalogo: 'roll', nome: 'Roll', prezzo: 5, tipo_ayce: 'food' },
      { id_catalogo: 'nigiri', nome: 'Nigiri', prezzo: 0, tipo_ayce: 'food' },
      { id_catalogo: 'cola', nome: 'Cola', prezzo: 3, tipo_ayce: 'bibita' },
    ],
  },
]);

/** Returns the order line that the guests' page creates for a dish. */
function ordered(category: string, dish: string, chosen: Partial<CustomDish> = {}) {
  const from = MENU.find(({ nome }) => nome === category)!;
  const product = from.prodotti.find(({ nome }) => nome === dish)!;
  return lineOf(
    { ...beginDish(product, from, from.is_ayce === true, []), idxCat: 0, idxProd: 0, ...chosen },
    '',
  );
}

const order = (cart: object[], more = {}) =>
  orderFrom({ operatore: '📱 Cliente QR', coperti: 2, carrello: cart, ...more });

test('the staff see no price warnings for a normal order of a guest', () => {
  const choice = (id: string, supplemento: number) => ({ ...option(id, supplemento), gruppo: 'Base' });
  const cart = [
    ordered('Cena', 'Pasta', { extraSet: new Set([0, 1]) }),
    ordered('Pranzo', 'Pasta'),
    ordered('Cena', 'Bowl', {
      compSelected: [choice('rice', 0), choice('tuna', 2.3)],
      extraSet: new Set([0]),
    }),
    ordered('Sushi', 'Roll'),
    ordered('Sushi', 'Nigiri'),
    ordered('Sushi', 'Cola'),
  ];
  const sending = { sala: 'Sala', tavolo: '1', cart, covers: 2, perCover: 2, seats: { Sushi: 2 } };
  const { fields } = guestOrder({ ...sending, method: 'cassa' }, MENU, 0);
  const doubts = doubtsAbout(orderFrom(fields), MENU, 2);
  expect(doubts).toEqual({ lines: cart.map(() => undefined), formulas: {}, covers: undefined });
});

test('the staff are warned of dishes ordered below the menu price or missing from the menu', () => {
  const pasta = { id: 'pasta', nome: 'Pasta', prezzo: 10 };
  const truffle = { id_catalogo: 'truffle', nome: 'Tartufo', prezzo: 0 };
  const included = { prezzo: 0, is_ayce_item: true, ayce_formula: 'Sushi' };
  const seats = (posti: number, prezzo_unitario: number) => ({ posti, prezzo_unitario });
  const lines: [line: object, doubt: object | undefined][] = [
    [{ ...pasta, prezzo: 14 }, undefined],
    [{ ...pasta, prezzo: 0.01 }, { menuPrice: 10 }],
    [{ ...pasta, prezzo: 'x' }, { menuPrice: 10 }],
    [{ ...pasta, qty: 0 }, { menuPrice: 10 }],
    [{ id: 'x', nome: 'Aragosta', prezzo: 0.01 }, { menuPrice: 45 }],
    [{ id: 'bread', nome: 'Aragosta', prezzo: 2 }, { menuPrice: 45 }],
    [{ ...pasta, id: 'PASTA' }, {}],
    [{ id: 'x', nome: 'Caviale', prezzo: 1 }, {}],
    [{ ...pasta, extra_aggiunti: [truffle] }, { menuPrice: 15.7 }],
    [{ ...pasta, extra_aggiunti: [{ ...truffle, nome: 'Caviale' }] }, {}],
    [
      {
        id: 'bowl',
        nome: 'Bowl',
        prezzo: 9.1,
        extra_aggiunti: [{ ...option('tuna', 0), is_componibile_opt: true }],
      },
      { menuPrice: 11.4 },
    ],
    [{ ...pasta, ...included }, { menuPrice: 10 }],
    [{ id: 'roll', nome: 'Roll', ...included, ayce_formula: 'Gratis' }, { menuPrice: 5 }],
    [{ id: 'nigiri', nome: 'Nigiri', prezzo: 0 }, {}],
  ];
  const formula_ayce = { Sushi: seats(2, 0), Gratis: seats(2, 0), Carne: seats(0, 0) };
  const doubts = doubtsAbout(
    order(
      lines.map(([line]) => line),
      { formula_ayce, coperti: 0 },
    ),
    MENU,
    2,
  );
  for (const [place, [line, doubt]] of lines.entries())
    expect(doubts.lines[place], JSON.stringify(line)).toEqual(doubt);
  expect(doubts).toMatchObject({
    formulas: { Sushi: { menuPrice: 25 }, Gratis: {} },
    covers: { menuPrice: 2 },
  });
  expect(doubts.formulas).not.toHaveProperty('Carne');

  // Without a seat, a formula's dish is not free.
  const roll = { id: 'roll', nome: 'Roll', ...included };
  expect(doubtsAbout(order([roll]), MENU, 2).lines).toEqual([{ menuPrice: 5 }]);
  // Each seat includes one drink.
  const cola = { id: 'cola', nome: 'Cola', prezzo: 0, is_ayce_drink_inclusa: true, ayce_formula: 'Sushi' };
  const drinks = (qty: number[], posti: number) =>
    doubtsAbout(
      order(
        qty.map((one) => ({ ...cola, qty: one })),
        { formula_ayce: { Sushi: seats(posti, 25) } },
      ),
      MENU,
      2,
    ).lines;
  expect(drinks([2, 1], 3)).toEqual([undefined, undefined]);
  expect(drinks([1, 1, 4], 2)).toEqual([undefined, undefined, { menuPrice: 3 }]);
  expect(drinks([6], 1)).toEqual([{ menuPrice: 3 }]);
  // If the staff entered an order, its prices are not compared with the menu.
  expect(doubtsAbout(order([{ ...pasta, prezzo: 1 }], { operatore: 'anna' }), MENU, 2).lines).toEqual([]);
});
