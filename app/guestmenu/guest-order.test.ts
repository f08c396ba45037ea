/*
 * Checks how a guest's cart becomes changes to a table's order: courses and calls, totals, formula
 * seats, online payment and sending in parts. Most tests pass a cart and, for later orders, the
 * stored order through `send`, then compare the returned fields. Where a test needs the resulting
 * order, it spreads these fields over the stored ones and parses them with `orderFrom`. The
 * expected sums build on three guests at 2.50 each, so 7.50 recurs as the table's cover charge.
 */
import { expect, test } from 'vitest';
import { accountOf } from '../ordering/account';
import { checkoutOf, placesOf } from '../ordering/checkout';
import { menuFrom } from '../ordering/menu';
import { isCourseCalled, type Order, type OrderLine, orderFrom } from '../ordering/order';
import { type GuestSending, guestOrder, withoutSent } from './guest-order';
import { inSendings } from './sending-size';

/**
 * `Pizze` names no station, and its dishes are expected at `cucina`. Only the calzone has a stock
 * limit, which matters for the size of sendings. The two formulas list no dishes: a cart line
 * names its formula itself.
 */
const MENU = menuFrom([
  {
    nome: 'Pizze',
    prodotti: [{ id_catalogo: 'pizza' }, { id_catalogo: 'calzone', scorta_limite: 9 }],
  },
  { nome: 'Sushi', partita: 'speciale_1', is_ayce: true, prezzo_formula: 25, prodotti: [] },
  { nome: 'Carne', partita: 'speciale_2', is_ayce: true, prezzo_formula: 30, prodotti: [] },
]);

/**
 * Without `more`, a line is one free portion in the first course, so a total then consists only of
 * cover charges and formula seats.
 */
const line = (id: string, more: Partial<OrderLine> = {}): OrderLine => ({
  id,
  nome: id,
  prezzo_base: 0,
  prezzo: 0,
  qty: 1,
  note: '',
  uscita: 1,
  ...more,
});
const nigiri = line('nigiri', { is_ayce_item: true, ayce_formula: 'Sushi', ayce_partita: 'speciale_1' });

/**
 * Without `stored`, the cart opens a new order. `more` comes last and can therefore replace every
 * default, such as the payment method or the seats.
 */
const send = (cart: OrderLine[], stored?: object, more: Partial<GuestSending> = {}) =>
  guestOrder(
    { sala: 'Interna', tavolo: '5', cart, covers: 3, perCover: 2.5, method: 'cassa', seats: {}, ...more },
    MENU,
    1000,
    stored as Record<string, unknown>,
  );

/**
 * What the table still has to pay, with the same cover charge per guest as in `send`.
 */
const dueOf = (fields: Partial<Order>) => accountOf(orderFrom(fields), 2.5).due;

test("a table's first order includes the cover charge, and later dishes are added to it", () => {
  const first = send([line('pizza', { prezzo: 10, qty: 2 })]);
  // Two pizzas at 10 plus three covers at 2.50 make 27.50. The call counts both portions of course
  // 1.
  expect(first.fields).toMatchObject({
    coperti: 3,
    totale: 27.5,
    stato: 'in_attesa',
    ultima_chiamata: 'uscita_1',
    chiamate_uscite: { 1: 2 },
  });
  expect(dueOf(first.fields)).toBe(27.5);
  // Marks the first line as paid online. The total then grows by 5 to 32.50, but only these 5 are
  // due: the paid line has also settled the cover charge of 7.50.
  const paid = { ...first.fields, carrello: [{ ...first.fields.carrello![0]!, pagato_online: true }] };
  const later = send([line('pizza', { prezzo: 5 })], paid);
  expect(later.added).toMatchObject([{ partita: 'cucina' }]);
  expect(later.fields.totale).toBe(32.5);
  expect(dueOf({ ...paid, ...later.fields })).toBe(5);
  // `stato` belongs to the fields that only open an order. Sending it again would overwrite the
  // state that the order has reached since.
  expect(later.fields).not.toHaveProperty('stato');
});

test('new dishes go after finished courses, and stored lines stay unchanged', () => {
  // The quantity is text and there is a field of no known type, as in a malformed stored line.
  // `toBe` below demands the very same object, so a parsed copy would fail.
  const odd = { id: 'alt', qty: '1', extra: true };
  const stored = {
    coperti: 0,
    carrello: [odd],
    uscite_smarcate: { cucina: [1] },
    uscite_consegnate: { bar: [2] },
    chiamate_uscite: { 2: 4 },
  };
  const { fields, added, covers } = send([line('pizza'), line('pizza', { uscita: 2, qty: 2 })], stored);
  expect(fields.carrello![0]).toBe(odd);
  // Two courses are finished already, so the guest's first and second course become the third and the fourth.
  expect(added.map(({ uscita }) => uscita)).toEqual([3, 4]);
  // The call of course 3 counts all three new portions, including the two in course 4, because the
  // table's order was already open. The older count for course 2 must survive.
  expect(fields).toMatchObject({ ultima_chiamata: 'uscita_3', chiamate_uscite: { 2: 4, 3: 3 } });
  // The staff have removed the cover charge from this order. A guest's new dishes do not add it again.
  expect(covers).toBe(0);
  // The kitchen no longer shows finished courses, so the new dish must not join one of them.
  const later = { ...stored, uscite_smarcate: { cucina: [1, 2] } };
  // With courses 1 and 2 finished in the kitchen, the dish moves to course 3. A given course map
  // that contains course 2 is used unchanged instead, which leads to course 4.
  const second = [line('pizza', { uscita: 2 })];
  expect(send(second, later).added[0]!.uscita).toBe(3);
  // The guest's order is sent in two parts. In the first, the guest's second course became the table's fourth, so the
  // second part also uses the fourth.
  expect(
    send(second, later, {
      courses: new Map([
        [1, 3],
        [2, 4],
      ]),
    }).added[0]!.uscita,
  ).toBe(4);
});

test("a guest's order does not call the courses that the staff hold back", () => {
  // The waiter has called course 1, and the calzone in course 2 still waits. The water must
  // therefore skip to course 3, after every stored line, or its call would release the calzone.
  const stored = {
    carrello: [line('pizza'), line('calzone', { uscita: 2 })],
    ultima_chiamata: 'uscita_1',
    uscite_smarcate: { bar: [1] },
  };
  const order = (...cart: OrderLine[]) => orderFrom({ ...stored, ...send(cart, stored).fields });
  const called = (after: Order) => [1, 2, 3, 4].filter((course) => isCourseCalled(after, course));
  const water = order(line('acqua'), line('dolce', { uscita: 2 }));
  expect(water.carrello.map(({ uscita }) => uscita)).toEqual([1, 2, 3, 4]);
  // Course 3 is called on its own. Course 1 also stays called although the last call now names
  // course 3, because its portions are kept in `chiamate_uscite`.
  expect(called(water)).toEqual([1, 3]);
  expect(called({ ...water, ultima_chiamata: 'uscita_2', chiamate_uscite: { 1: 1, 2: 1, 3: 1 } })).toEqual([
    1, 2, 3,
  ]);
  // If a guest adds dishes to a course that the staff hold back, these dishes wait, too.
  const more = order(line('calzone', { uscita: 2 }));
  // The dish joins the waiting course 2 instead of getting a course of its own, and no call fields
  // are written, so only course 1 remains called.
  expect(more.carrello.at(-1)!.uscita).toBe(2);
  expect(called(more)).toEqual([1]);
});

test('the seats of a formula are only sold when one of its dishes is ordered', () => {
  // Seats were chosen for both formulas, but the cart has only a Sushi dish. Carne is stored with
  // no seats, and the returned `seats` omit it.
  const { fields, seats } = send([nigiri], undefined, { seats: { Sushi: 2, Carne: 1 } });
  expect(fields.formula_ayce).toEqual({
    Sushi: { posti: 2, prezzo_unitario: 25, bevande_usate: 2, giri_inviati: 1, partita: 'speciale_1' },
    Carne: { posti: 0, prezzo_unitario: 30, bevande_usate: 0, giri_inviati: 0, partita: 'speciale_2' },
  });
  expect(seats).toEqual({ Sushi: 2 });
  // Formula seats that are already sold keep their price, and the next round of dishes costs nothing.
  const stored = {
    ...fields,
    formula_ayce: { Sushi: { ...fields.formula_ayce!.Sushi!, prezzo_unitario: 22 } },
  };
  expect(send([nigiri], stored).fields.totale).toBe(44 + 7.5);
  // The third seat also costs the stored 22 and not the menu's 25: 3 × 22 = 66, plus the cover
  // charge.
  expect(send([nigiri], stored, { seats: { Sushi: 3 } }).fields.totale).toBe(66 + 7.5);
  // Ordering a pizza does not change the table's set menus, even if one costs nothing or is stored in a malformed way.
  const others = { Carne: { posti: 1, prezzo_unitario: 0 }, Sushi: { posti: 'x' } };
  expect(send([line('pizza')], { formula_ayce: others }).fields.formula_ayce).toEqual(others);
});

test("a formula's next round opens when the previous one is ready, but only in automatic mode", () => {
  const first = send([nigiri], undefined, { seats: { Sushi: 1 } }).fields;
  const ready = { ...first, uscite_smarcate: { speciale_1: [1] } };
  // Returns a function, because `toThrow` has to make the call itself to catch the error.
  const order = (stored: object, metodo: 'manuale' | 'automatico') => () =>
    send([nigiri], stored, { pickUp: { metodo } });
  expect(order(first, 'automatico')).toThrow('FORMULA_FULL');
  expect(order(ready, 'manuale')).toThrow('FORMULA_FULL');
  expect(order(ready, 'automatico')).not.toThrow();
});

test('paying online for an extra does not pay for formula seats that the waiter entered', () => {
  // The waiter entered two seats at 25. With the cover charge, the table owes 57.50 before the
  // guest orders an extra for 2.
  const opened = { formula_ayce: { Sushi: { posti: 2, prezzo_unitario: 25 } }, coperti: 3 };
  const pay = (seats: Record<string, number>) => {
    const sent = send([{ ...nigiri, prezzo: 2 }], opened, { method: 'stripe', seats });
    const order = orderFrom({ ...opened, ...sent.fields });
    // The guest pays for the new lines and for the seats that this sending added, but for no
    // covers.
    const wish = { places: placesOf(sent.added, order, 1000), seats: sent.seats, covers: 0 };
    const checkout = checkoutOf(order, 2.5, 1000, wish);
    const carrello = order.carrello.map((line) => ({ ...line, pagato_online: true }));
    return [checkout.importo, dueOf({ ...order, carrello, pagamenti: [checkout] })];
  };
  expect(pay({})).toEqual([2, 50 + 7.5]);
  // Choosing three seats adds one to the stored two, so the guest pays 25 + 2 = 27. The waiter's
  // seats and the covers remain due in both cases.
  expect(pay({ Sushi: 3 })).toEqual([27, 50 + 7.5]);
});

test('sent dishes leave the cart, and a large cart is sent in parts', () => {
  const cart = [line('pizza', { qty: 3 }), line('calzone')];
  // One of three pizzas remains. The calzone disappears although more portions were sent than the
  // cart holds: quantities of zero or less are dropped.
  expect(withoutSent(cart, [line('pizza', { qty: 2 }), line('calzone', { qty: 5 })])).toEqual([
    line('pizza'),
  ]);
  const counted = menuFrom([
    {
      nome: 'Pizze',
      prodotti: ['a', 'b', 'c', 'd', 'e', 'f', 'g'].map((id_catalogo) => ({ id_catalogo, scorta_limite: 9 })),
    },
  ]);
  const sizes = (ids: string[], menu = MENU) =>
    inSendings(
      ids.map((id) => line(id)),
      menu,
    ).map(({ length }) => length);
  // A sending holds at most 20 lines. It also holds at most six different dishes with a stock
  // limit: seven lines of the same calzone stay together, but seven limited dishes are split.
  expect(sizes(Array(21).fill('pizza'))).toEqual([20, 1]);
  expect(sizes(Array(7).fill('calzone'))).toEqual([7]);
  expect(sizes(['a', 'b', 'c', 'd', 'e', 'f', 'g'], counted)).toEqual([6, 1]);
});

test('an order sent in parts calls only its first course, and its formula counts it as one order', () => {
  // The first part has only a dish of course 2, but course 1 is still to come in `later`. Course 1
  // is therefore called with a count of 0, and the second part raises it to 1.
  const first = send([{ ...nigiri, uscita: 2 }], undefined, { later: [nigiri], seats: { Sushi: 2 } });
  expect(first.fields).toMatchObject({ ultima_chiamata: 'uscita_1', chiamate_uscite: { 1: 0 } });
  // `before` tells that the stored line came from this same order. The second nigiri then starts
  // no new round, and the pizza in course 3 is not counted in the call.
  const { fields } = send([nigiri, line('pizza', { uscita: 3 })], first.fields, { before: first.added });
  expect(fields).toMatchObject({
    ultima_chiamata: 'uscita_1',
    chiamate_uscite: { 1: 1 },
    formula_ayce: { Sushi: { posti: 2, giri_inviati: 1 } },
  });
});
