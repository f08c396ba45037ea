import { expect, test } from 'vitest';
import { accountOf } from './account';
import { counterparts, isSameLine, mayJoin } from './lines';
import { type Category, changeableMenu, isSoldOut, menuFrom, sell, stationOf } from './menu';
import { coursesToCollect, nextFreeCourse, type OrderLine, orderFrom } from './order';

const line = (more: Partial<OrderLine> = {}): OrderLine => ({
  id: 'pizza',
  nome: 'Pizza',
  prezzo_base: 8,
  prezzo: 8,
  qty: 1,
  note: '',
  ...more,
});

test("a malformed order from a stranger's phone does not break the screens", () => {
  const order = orderFrom({
    sala: 4,
    carrello: [null, { id: 'a', qty: '2', prezzo: '3,5', extra_aggiunti: 'x', ayce_partita: 'constructor' }],
    uscite_consegnate: [1, 2],
    uscite_smarcate: { cucina: [1, '2'], bar: 'x' },
    formula_ayce: { Sushi: { posti: '3' }, odd: 1, constructor: { posti: 1 } },
  });
  expect(order).toMatchObject({
    sala: '4',
    tavolo: '',
    uscite_consegnate: {},
    uscite_smarcate: { cucina: [1, 2] },
    formula_ayce: { Sushi: { posti: 3, prezzo_unitario: 0 } },
  });
  expect(Object.keys(order.formula_ayce)).toEqual(['Sushi']);
  expect(order.carrello[1]).toMatchObject({ qty: 2, prezzo: 3.5, note: '', extra_aggiunti: [] });
  // The station "constructor" is ignored: displays use stations as keys, and every object has a property of this name.
  expect(stationOf([], 'a', order.carrello[1])).toBe('cucina');
});

test.each([
  { pagamenti: null, pagamenti_ricevuti: null, incassato: null },
  { pagamenti: '', pagamenti_ricevuti: 0, incassato: '' },
  { pagamenti: false, pagamenti_ricevuti: '', incassato: 0 },
  { pagamenti: {}, pagamenti_ricevuti: [null], incassato: [] },
])('an order with empty payments owes its full price: %j', (payments) => {
  const order = orderFrom({ coperti: 2, carrello: [{ id: 'a', prezzo: 9 }], ...payments });
  expect(accountOf(order, 1)).toMatchObject({ total: 11, due: 11, isPaid: false });
});

test.each([
  ['false', 27],
  ['0', 27],
  ['true', 0],
])('pagato_online stored as "%s" leaves %d euros due', (pagato_online, due) => {
  const order = orderFrom({
    carrello: [{ id: 'a', prezzo: 9, pagato_online }],
    formula_ayce: { Sushi: { posti: 1, prezzo_unitario: 18, pagato_online } },
  });
  expect(accountOf(order, 0)).toMatchObject({ total: 27, due });
});

test.each([
  [{ prezzo: 13.1 }, 10],
  [{ prezzo: 13.1, prezzo_base: 9 }, 9],
  [{ prezzo: 3.1 }, 0],
])('the base price of an older line excludes its extras: %j', (prices, base) => {
  const extra_aggiunti = [{ prezzo: 3 }, { prezzo: 0.1 }];
  expect(orderFrom({ carrello: [{ id: 'a', extra_aggiunti, ...prices }] }).carrello[0]!.prezzo_base).toBe(
    base,
  );
});

test('in orders and menus, fields stored as null are read as if they were missing', () => {
  const [line] = orderFrom({ carrello: [{ id: 'a', prezzo: 9, extra_aggiunti: null }] }).carrello;
  expect(line).toEqual({ id: 'a', nome: '', prezzo: 9, prezzo_base: 9, qty: 1, note: '' });
  const stored = [{ nome: 'Pizze', partita: 'pizzeria', extra: null, nomi_precedenti: null, prodotti: [] }];
  expect(menuFrom(stored)).toEqual([{ nome: 'Pizze', partita: 'pizzeria', prodotti: [] }]);
  // If the menu is changed and saved, fields that were stored as `null` stay `null`.
  const { menu, storedAs } = changeableMenu(stored);
  expect(storedAs([{ ...menu[0]!, nome: 'Pizza' }])).toEqual([{ ...stored[0], nome: 'Pizza' }]);
});

test('new dishes go into the course after the last finished or collected one', () => {
  const order = orderFrom({
    uscite_smarcate: { cucina: [1, 2] },
    uscite_consegnate: { cucina: [1], bar: [3] },
  });
  expect(nextFreeCourse(order)).toBe(4);
  expect(nextFreeCourse()).toBe(1);
  expect(coursesToCollect(order)).toEqual({ cucina: [2] });
});

test('an order line equals its stored version even if the database has reordered the fields', () => {
  const extra = { id_catalogo: 'b', nome: 'Bufala', prezzo: 2 };
  const stored = line({ uscita: 1, extra_aggiunti: [{ prezzo: 2, nome: 'Bufala', id_catalogo: 'b' }] });
  expect(isSameLine(line({ extra_aggiunti: [extra] }), stored)).toBe(true);
  expect(isSameLine(line(), stored)).toBe(false);
  expect(isSameLine(line({ extra_aggiunti: [extra], uscita: 2 }), stored)).toBe(false);
  const odd = () =>
    orderFrom({ carrello: [{ extra_aggiunti: [{ gruppo: { toString: 'x' } }] }] }).carrello[0]!;
  expect(isSameLine(odd(), odd())).toBe(true);
  // Each of the two stored lines matches only one new line. So the third new line has no match.
  expect(
    counterparts([line(), line(), line()], [line({ qty: 2 }), line({ qty: 3 })]).map((one) => one?.qty),
  ).toEqual([2, 3, undefined]);
});

test('a new portion gets a line of its own if the existing line is paid, ready or different', () => {
  const cases: [Partial<OrderLine>, boolean][] = [
    [{}, true],
    [{ stato_kds: null, ayce_formula: null }, true],
    [{ pagato_online: true }, false],
    [{ stato_kds: 'pronto' }, false],
    [{ ayce_formula: 'Sushi' }, false],
    [{ note: 'Senza sale' }, false],
    [{ prezzo: 99 }, false],
  ];
  for (const [other, expected] of cases)
    expect(mayJoin(line(), line(other)), JSON.stringify(other)).toBe(expected);
});

const MENU = menuFrom([
  {
    nome: 'Pizze',
    partita: 'pizzeria',
    prodotti: [{ id_catalogo: 'pizza', nome: 'Pizza', scorta_limite: 2 }],
  },
  {
    nome: 'Oggi',
    prodotti: [{ id_catalogo: 'pizza', nome: 'Pizza', scorta_limite: 3 }, { id_catalogo: 'pane' }],
  },
  {
    nome: 'Sushi',
    partita: 'speciale_1',
    is_ayce: true,
    prodotti: [{ id_catalogo: 'cola', tipo_ayce: 'bibita' }, { id_catalogo: 'pane' }],
  },
  null,
]);

test('a dish goes to its station, or to the kitchen if unknown; included drinks go to the bar', () => {
  const cases: [string, Parameters<typeof stationOf>[2], string][] = [
    ['pizza', undefined, 'pizzeria'],
    ['pane', undefined, 'cucina'],
    ['cola', undefined, 'bar'],
    ['pizza', { ayce_formula: 'Sushi' }, 'speciale_1'],
    ['pizza', { is_ayce_drink_inclusa: true, ayce_partita: 'speciale_1' }, 'bar'],
    ['gone', undefined, 'cucina'],
    ['gone', { partita: 'pizzeria' }, 'pizzeria'],
    ['pane', { partita: 'bar' }, 'bar'],
    ['pane', { partita: 'forno' }, 'cucina'],
    ['pane', { partita: 'nessuna' }, 'nessuna'],
  ];
  for (const [id, of, station] of cases) expect(stationOf(MENU, id, of), id).toBe(station);
  expect(stationOf([...MENU].reverse(), 'pane'), 'a formula that stands first').toBe('cucina');
});

test('selling a dish lowers its stock in all its categories, and fails if too little is left', () => {
  const left = sell(MENU, new Map([['pizza', 2]]));
  expect(left.map(({ prodotti }) => prodotti[0]?.scorta_limite)).toEqual([0, 1, undefined]);
  expect(isSoldOut(left[0]!.prodotti[0]!)).toBe(true);
  expect(() => sell(MENU, new Map([['pizza', 3]]))).toThrow('INSUFFICIENT|Pizza|2');
  expect(() => sell(left, new Map([['pizza', 1]]))).toThrow('OUT_OF_STOCK|Pizza');
  expect(sell(MENU, new Map([['pane', 9]]))).toBe(MENU);
  const asStored = [
    { prodotti: 'odd' },
    { prodotti: [null, { id_catalogo: 'x', scorta_limite: '' }] },
  ] as unknown;
  expect(sell(asStored as Category[], new Map([['x', 1]]))).toBe(asStored);
});
