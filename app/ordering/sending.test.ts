/*
 * These tests check how a sending changes an order that others may have changed since the dialog
 * opened. Most of them set three states against each other: the lines at opening, the cart, and
 * the lines stored meanwhile. Some call `mergedLines` and pass what it reports to `slipsOf`, while
 * the others run `orderAfterSending` and use its result, read back through `orderFrom`, as the
 * stored order of the next sending. Short texts stand for order lines in many cases, so a row
 * shows the states side by side. The later tests follow formula seats through repeated sendings,
 * payments and menu changes.
 */
import { expect, test } from 'vitest';
import { accountOf } from './account';
import { byNames, formulasAt, menuAtTable } from './formulas';
import { formulaCalled, isFormula, menuFrom, stationOf } from './menu';
import { isCourseCalled, type Order, type OrderLine, orderFrom } from './order';
import { inTheKitchen, mergedLines, orderAfterSending, type Sending, slipsOf } from './sending';

/**
 * Several tests depend on this menu: the formula price of 25 is part of their expected totals, and
 * one replaces the second category by its index. Some dishes in the tests, such as `vino` and
 * `acqua`, are in no category here.
 */
const MENU = menuFrom([
  { nome: 'Piatti', partita: 'cucina', prodotti: [{ id_catalogo: 'pasta' }, { id_catalogo: 'pesce' }] },
  {
    nome: 'Sushi',
    partita: 'speciale_1',
    is_ayce: true,
    prezzo_formula: 25,
    prodotti: [{ id_catalogo: 'roll' }],
  },
]);

/**
 * The ID doubles as the name, so error messages can be matched by ID. Each portion costs 10 unless
 * `more`, which is spread last, replaces the price.
 */
const dish = (id: string, qty: number, more: Partial<OrderLine> = {}): OrderLine => ({
  id,
  nome: id,
  prezzo: 10,
  prezzo_base: 10,
  qty,
  note: '',
  uscita: 1,
  ...more,
});

/** Creates order lines from a short text. `1 pasta/2`: in course 2, `1 pasta!`: ready, `1 pasta€`: paid. */
const lines = (written: string) =>
  written.split(', ').flatMap((line) => {
    // `1 pasta/2!` yields quantity 1, ID `pasta`, course 2 and the mark `!`. Only one mark fits,
    // and it comes after the course. Text that does not match gives no groups at all, so `id` is
    // undefined.
    const [, qty, id, course, mark] = /^(\d+) (\w+)(?:\/(\d+))?([!€]?)$/.exec(line) ?? [];
    // This makes the empty text an empty order. A misspelt line also disappears here without an
    // error, so check the notation first when a new row fails.
    if (!id) return [];
    // Spreading `false` adds nothing, so an unmarked line does not get the properties `stato_kds`
    // or `pagato_online` at all.
    return dish(id, Number(qty), {
      uscita: Number(course ?? 1),
      ...(mark === '!' && { stato_kds: 'pronto' }),
      ...(mark === '€' && { pagato_online: true }),
    });
  });

/**
 * The reverse of `lines`, except that any `stato_kds` becomes `!`, not only `pronto`. Course 1 is
 * left out. Lines are neither sorted nor combined, so the expected texts also fix their order and
 * how portions are split between lines.
 */
const written = (found: OrderLine[]) =>
  found
    .map(({ id, qty, uscita = 1, stato_kds, pagato_online }) =>
      [`${qty} ${id}`, uscita > 1 && `/${uscita}`, stato_kds && '!', pagato_online && '€']
        .filter(Boolean)
        .join(''),
    )
    .join(', ');

// The difference between the first two states is applied to the third. With 2 pasta at opening, 3
// in the cart and 3 stored, one portion is new here, so 4 are stored and 1 is printed. The cart's
// 3 must not simply replace the stored 3, or a colleague's portion would be lost.
test.each([
  // Columns: case, lines when the dialog opened, lines sent, lines stored meanwhile ("=": unchanged), expected lines,
  // printed
  ['a first order', '', '2 pasta', '', '2 pasta', '2 pasta'],
  ['nothing changed', '2 pasta', '2 pasta', '2 pasta', '2 pasta', ''],
  ['one more', '2 pasta', '3 pasta', '2 pasta', '3 pasta', '1 pasta'],
  ['one more by each of two waiters', '2 pasta', '3 pasta', '3 pasta', '4 pasta', '1 pasta'],
  ['the same new dish from two waiters', '', '1 pasta', '1 pasta', '2 pasta', '1 pasta'],
  [
    'a guest has ordered meanwhile',
    '1 pasta',
    '1 pasta, 1 pesce',
    '1 pasta, 2 vino',
    '1 pasta, 2 vino, 1 pesce',
    '1 pesce',
  ],
  ['a dish became ready meanwhile', '2 pasta', '2 pasta', '2 pasta!', '2 pasta!', ''],
  ['one more of a dish that became ready', '2 pasta', '3 pasta', '2 pasta!', '2 pasta!, 1 pasta', '1 pasta'],
  ['one more of a dish that was paid', '1 pasta', '2 pasta', '1 pasta€', '1 pasta€, 1 pasta', '1 pasta'],
  ['one less, and one less by a colleague', '3 pasta', '2 pasta', '2 pasta', '1 pasta', 'ANNULLATO 1 pasta'],
  ['taken away by both', '1 pasta, 1 pesce', '1 pesce', '1 pesce', '1 pesce', ''],
  [
    'all removed, while a colleague removed one and moved another',
    '3 pasta, 1 pesce',
    '1 pesce',
    '1 pasta, 1 pasta/2, 1 pesce',
    '1 pasta/2, 1 pesce',
    'ANNULLATO 1 pasta',
  ],
  [
    'taken away, but paid meanwhile',
    '1 pasta, 1 pesce',
    '1 pesce',
    '1 pasta€, 1 pesce',
    '1 pasta€, 1 pesce',
    '',
  ],
  [
    'the unfinished one of two equal lines is removed',
    '1 pasta!, 1 pasta',
    '1 pasta!',
    '1 pasta!, 1 pasta',
    '1 pasta!',
    'ANNULLATO 1 pasta',
  ],
  ['moved to another course', '2 pasta', '2 pasta/2', '2 pasta', '2 pasta/2', 'MODIFICA 2 pasta/2'],
  [
    'a finished dish is moved, and made again',
    '1 pasta!',
    '1 pasta/2!',
    '1 pasta!',
    '1 pasta/2',
    '1 pasta/2',
  ],
  // When a dish moves to another course, paid dishes stay paid, and unpaid ones stay unpaid.
  [
    'a paid dish is moved next to an equal unpaid one',
    '1 pasta€, 1 pasta/2',
    '1 pasta/2€, 1 pasta/2',
    '=',
    '1 pasta/2, 1 pasta/2€',
    'MODIFICA 1 pasta/2€',
  ],
  [
    'an unpaid dish is moved next to an equal paid one',
    '1 pasta, 1 pasta/2€',
    '1 pasta/2, 1 pasta/2€',
    '=',
    '1 pasta/2€, 1 pasta/2',
    'MODIFICA 1 pasta/2',
  ],
  [
    'one more after the paid one was moved',
    '1 pasta€',
    '1 pasta/2€, 1 pasta',
    '=',
    '1 pasta/2€, 1 pasta',
    'MODIFICA 1 pasta/2€, 1 pasta',
  ],
  ['the first of two guests cancels', '1 pasta, 2 pasta', '2 pasta', '=', '2 pasta', 'ANNULLATO 1 pasta'],
])('sending an order keeps the changes of others: %s', (_what, opened, cart, stored, expected, printed) => {
  // No course is marked as finished or delivered, so new portions stay in the course that the cart
  // gives them.
  const order = {
    carrello: lines(stored === '=' ? opened : stored),
    uscite_smarcate: {},
    uscite_consegnate: {},
  };
  // The cart comes before the lines at opening, the reverse of the table's columns. If they were
  // swapped, added portions would look like removed ones.
  const { carrello, ...news } = mergedLines(lines(cart), lines(opened), MENU, order);
  // A slip for new dishes has no `says`, and `trim` removes the space left in front of its lines.
  // Slips are joined by the same comma as lines, so the second part of `MODIFICA 1 pasta/2€, 1
  // pasta` does not repeat a heading.
  const slips = slipsOf(news, MENU).map(({ says = '', lines }) => [says, written(lines)].join(' ').trim());
  expect([written(carrello), slips.join(', ')]).toEqual([expected, printed]);
});

// In these rows, both sides have changed the same dish in ways that cannot both hold. If one of
// two portions is taken away here while both are paid elsewhere, no unpaid one is left to remove.
// `mergedLines` alone keeps a paid dish that was taken away here, as the table above shows, but
// `orderAfterSending` refuses the whole sending for the same lines.
test.each([
  ['moved by both', '2 pasta', '2 pasta/2', '2 pasta/3'],
  ['moved here, and paid meanwhile', '1 pasta', '1 pasta/2', '1 pasta€'],
  ['taken away here, and paid meanwhile', '1 pasta, 1 pesce', '1 pesce', '1 pasta€, 1 pesce'],
  ['one of two taken away here, both paid meanwhile', '2 pasta', '1 pasta', '2 pasta€'],
  ['one of two moved here, both taken away', '2 pasta', '1 pasta, 1 pasta/2', '1 pesce'],
  ['taken away here, moved by a colleague', '1 pasta, 1 pesce', '1 pesce', '1 pasta/2, 1 pesce'],
  [
    'two taken away here, one moved by a colleague',
    '2 pasta, 1 pesce',
    '1 pesce',
    '1 pasta, 1 pasta/2, 1 pesce',
  ],
])('conflicting changes to the same dish are refused: %s', (_what, opened, cart, stored) => {
  // Two covers is also the default of `sending`, so the guest count is unchanged and only the
  // dishes can cause the error.
  const order = { opened: { carrello: lines(opened), coperti: 2 }, carrello: lines(cart) };
  const send = () => orderAfterSending(sending(order), MENU, 5, orderFrom({ carrello: lines(stored) }));
  // `send` is passed without being called, so that `expect` can catch the error. The part after
  // the bar is the dish that both sides changed.
  expect(send).toThrow('CHANGED_TWICE|pasta');
});

test.each([
  ['as it was', '1 pasta', '1 pasta', 8],
  ['ready meanwhile', '1 pasta', '1 pasta!', 8],
  ['paid meanwhile', '1 pasta', '1 pasta€', 10],
])('a re-added dish gets its new price, unless it is paid: %s', (_what, opened, stored, price) => {
  // The dish costs 10 at opening and in the stored order, but 8 in the cart. The quantity is the
  // same, so nothing may be printed, whichever price wins. A paid line must keep the 10 that was
  // paid.
  const order = { carrello: lines(stored), uscite_smarcate: {}, uscite_consegnate: {} };
  const cheaper = dish('pasta', 1, { prezzo: 8, prezzo_base: 8 });
  const { carrello, ...news } = mergedLines([cheaper], lines(opened), MENU, order);
  expect([written(carrello), carrello[0]!.prezzo, slipsOf(news, MENU)]).toEqual([stored, price, []]);
});

test('if the kitchen has finished a course, new portions for it go into the next free course', () => {
  // The kitchen has finished course 1 and the bar has delivered course 2. Both new dishes belong
  // to the kitchen, yet they skip course 2 as well and land in course 3. The portion sent earlier
  // stays in course 1, so the pasta is split into two lines.
  const order = {
    carrello: lines('1 pasta'),
    uscite_smarcate: { cucina: [1] },
    uscite_consegnate: { bar: [2] },
  };
  const { carrello } = mergedLines(lines('2 pasta, 1 pesce'), lines('1 pasta'), MENU, order);
  expect(written(carrello)).toBe('1 pasta, 1 pasta/3, 1 pesce/3');
});

/**
 * By default, the guest count equals the one at opening and there is no cover charge, so totals
 * come from dishes and formulas alone. Tests further up can use this constant because their
 * callbacks run only after the whole module is loaded.
 */
const sending = (more: Partial<Sending>): Sending => ({
  sala: 'Sala',
  tavolo: '1',
  coperti: 2,
  carrello: [],
  operatore: 'anna',
  opened: { carrello: [], coperti: 2 },
  formulas: [],
  perCover: 0,
  customer: {},
  ...more,
});

test('a dish that becomes part of a formula is printed again only if its station changes', () => {
  const printed = (partita: string) => {
    // The same dish is sold in both categories, and only the station of the formula varies. What
    // the line belongs to then decides where it is made.
    const menu = menuFrom([
      { nome: 'Carta', partita: 'cucina', prodotti: [{ id_catalogo: 'roll' }] },
      { nome: 'Sushi', partita, is_ayce: true, prodotti: [{ id_catalogo: 'roll' }] },
    ]);
    const opened = [dish('roll', 2)];
    const included = dish('roll', 2, { prezzo: 0, is_ayce_item: true, ayce_formula: 'Sushi' });
    const order = { carrello: opened, uscite_smarcate: {}, uscite_consegnate: {} };
    // Each line is resolved to its station by its own formula fields, so the cancelled portions
    // show the old station and the new ones the formula's.
    return slipsOf(mergedLines([included], opened, menu, order), menu).map(({ says, lines }) => [
      says,
      ...lines.map((line) => `${line.qty} ${stationOf(menu, line.id, line)}`),
    ]);
  };
  expect(printed('speciale_1')).toEqual([
    ['ANNULLATO', '2 cucina'],
    [undefined, '2 speciale_1'],
  ]);
  // The price and the formula have changed here too, but the cooks at this station would make the
  // same two portions, so no slip is due.
  expect(printed('cucina')).toEqual([]);
});

test('sending a new order calls the first course that has dishes, or course 1 if none has', () => {
  // Without a stored order, the sending counts as new. Course 2 is called although the dish of
  // course 3 comes first in the cart. Five portions at 10 make 50, the 3 under course 2 matches
  // its portions of pasta, and the third argument comes back as `timestamp_invio`.
  expect(
    orderAfterSending(sending({ carrello: lines('2 pesce/3, 3 pasta/2') }), MENU, 5).order,
  ).toMatchObject({
    totale: 50,
    ultima_chiamata: 'uscita_2',
    chiamate_uscite: { 2: 3 },
    timestamp_invio: 5,
    tipo_ordine: 'tavolo',
    stato_pagamento: 'da_pagare',
  });
  expect(orderAfterSending(sending({}), MENU, 5).order).toMatchObject({
    ultima_chiamata: 'uscita_1',
    chiamate_uscite: { 1: 0 },
  });
});

test('after a menu change, dishes stay at their station and finished ones stay finished', () => {
  const bread = { nome: 'Forno', partita: 'pizzeria', prodotti: [{ id_catalogo: 'pizza' }] };
  const menu = menuFrom([bread]);
  const order = orderFrom(
    orderAfterSending(sending({ carrello: lines('2 pizza, 1 pizza/2') }), menu, 5).order,
  );
  const finished = { ...order, uscite_smarcate: { pizzeria: [1] } };
  // The dish vanishes from the menu, its category changes station, or another category that sells
  // it comes first. Looking up the station again would give a different answer in each case, so it
  // must come from the order line.
  for (const changed of [
    [],
    [{ ...bread, partita: 'griglia' }],
    [{ nome: 'Pranzo', partita: 'cucina', prodotti: bread.prodotti }, bread],
  ]) {
    // The finished mark is stored under `pizzeria`. If the two pizzas of course 1 were now
    // assigned to another station, the mark would no longer cover them and they would return to
    // the kitchen's list.
    expect(written(inTheKitchen(finished, menuFrom(changed)))).toBe('1 pizza/2');
    expect(stationOf(menuFrom(changed), 'pizza', order.carrello[0])).toBe('pizzeria');
  }
});

test('after a dish moves to another station, new portions get an order line of their own', () => {
  const menu = menuFrom([{ partita: 'griglia', prodotti: [{ id_catalogo: 'pasta' }] }]);
  // The stored line names its station, which differs from the menu's. As the list at opening is
  // empty, the single portion in the cart is entirely new. Joining it to the stored line would
  // send it to the old station.
  const stored = orderFrom({ carrello: [dish('pasta', 2, { partita: 'cucina' })] });
  const { carrello, added } = mergedLines([dish('pasta', 1)], [], menu, stored);
  const stations = (found: OrderLine[]) =>
    found.map((line) => `${line.qty} ${stationOf(menu, 'pasta', line)}`);
  expect([stations(added), stations(carrello)]).toEqual([['1 griglia'], ['2 cucina', '1 griglia']]);
});

test('sending an order again keeps its current course, and the guest count set by a colleague', () => {
  const stored = orderFrom({
    coperti: 5,
    operatore: '📱 Cliente QR',
    stato_pagamento: 'pagato',
    carrello: lines('1 pasta€'),
  });
  const opened = { carrello: stored.carrello, coperti: 2 };
  // The sending still says 2 covers, as at opening, so the colleague's 5 wins. Below, the waiter
  // changes 2 to 3, and this deliberate change replaces the 5.
  const unchanged = orderAfterSending(sending({ carrello: stored.carrello, opened }), MENU, 5, stored).order;
  expect(unchanged).toMatchObject({ coperti: 5, operatore: '📱 Cliente QR', stato_pagamento: 'pagato' });
  // The field is absent rather than repeated, so combining the result with the stored order leaves
  // the current call as it is.
  expect(unchanged).not.toHaveProperty('ultima_chiamata');
  const more = orderAfterSending(
    sending({ carrello: lines('2 pasta€'), opened, coperti: 3 }),
    MENU,
    5,
    stored,
  ).order;
  // The cart's line bears the paid mark for both portions, but only one was stored as paid. The
  // added portion makes the order payable again.
  expect(more).toMatchObject({ coperti: 3, stato_pagamento: 'da_pagare' });
});

test('sending an order again without new food keeps its formula seats and starts no new round', () => {
  const roll = dish('roll', 2, { prezzo: 0, is_ayce_item: true, ayce_formula: 'Sushi' });
  const formulas = formulasAt({
    menu: MENU,
    order: null,
    covers: 4,
    chosen: { Sushi: 2 },
    holdsUp: () => false,
  });
  // The rolls cost 0 within the formula, so the total of 50 is just two seats at 25.
  const first = orderAfterSending(sending({ carrello: [roll], formulas }), MENU, 5).order;
  expect(first.formula_ayce.Sushi).toMatchObject({
    posti: 2,
    prezzo_unitario: 25,
    bevande_usate: 2,
    giri_inviati: 1,
  });
  expect(first.totale).toBe(50);
  // Meanwhile, guests have ordered the formula "Sushi" for two more people.
  const stored = orderFrom({ ...first, formula_ayce: { Sushi: { ...first.formula_ayce.Sushi, posti: 4 } } });
  const opened = { carrello: first.carrello, coperti: 2 };
  // `formulas` still holds the two seats chosen before the guests added theirs. The stored 4 must
  // survive: neither the old 2 nor a sum of 6 is right. As the cart brings no new dish, the number
  // of rounds stays at 1.
  const again = orderAfterSending(
    sending({ carrello: first.carrello, opened, formulas }),
    MENU,
    6,
    stored,
  ).order;
  expect(again.formula_ayce.Sushi).toMatchObject({ posti: 4, giri_inviati: 1 });
});

test('removing a drink that was called early does not start the courses that still wait', () => {
  const water = dish('acqua', 1, { uscita: 3, chiamata_sola: 3 });
  const held = [dish('pasta', 1), dish('pesce', 1, { uscita: 2 })];
  const stored = orderFrom({
    carrello: [...held, water],
    ultima_chiamata: 'uscita_3',
    chiamate_uscite: { 1: 1, 3: 1 },
  });
  const called = (carrello: OrderLine[]) => {
    // The stored order also serves as the state at opening, so whatever differs in the cart was
    // changed by this sending.
    const { order } = orderAfterSending(sending({ carrello, opened: stored }), MENU, 5, stored);
    // The result may leave out call fields that have not changed, so it is laid over the stored
    // order before the courses are checked.
    return [1, 2, 3].filter((course) => isCourseCalled({ ...stored, ...order }, course));
  };
  expect(called([...held, water, dish('pasta', 1)])).toEqual([1, 3]);
  // Course 3 was called only for the water. Once that is gone, its call must go too, or course 2
  // would seem to have been passed and the waiting `pesce` would start.
  expect(called(held)).toEqual([1]);
  expect(called([...held, { ...water, uscita: 1 }])).toEqual([1]);
  // The kitchen still makes course 3 as long as one of its dishes is left.
  stored.carrello = [dish('pasta', 1), water, dish('dolce', 1, { uscita: 3 })];
  expect(called([dish('pasta', 1), dish('dolce', 1, { uscita: 3 })])).toEqual([1, 3]);
});

test('a formula ordered by mistake loses its seats when its dishes are removed', () => {
  const roll = dish('roll', 2, { prezzo: 0, is_ayce_item: true, ayce_formula: 'Sushi' });
  const pasta = dish('pasta', 1);
  // Sells `sold` seats with one pasta and two rolls, applies `change` to the stored order, then
  // sends `carrello` with `seats` chosen. The changed lines also count as the lines at opening, so
  // `change` never appears as a conflict. The result is the total, the amount due and the surplus.
  const takeOut = (carrello: OrderLine[], change: Partial<Order> = {}, seats = 2, sold = 2) => {
    const formulas = (order?: Order, chosen = 2) =>
      formulasAt({ menu: MENU, order, covers: 4, chosen: { Sushi: chosen }, holdsUp: () => false });
    const sale = sending({ coperti: 4, carrello: [pasta, roll], formulas: formulas(undefined, sold) });
    const first = orderAfterSending(sale, MENU, 5).order;
    const stored = orderFrom({ ...first, ...change });
    const opened = { carrello: stored.carrello, coperti: 4 };
    const next = sending({ coperti: 4, carrello, opened, formulas: formulas(stored, seats) });
    const { total, due, surplus } = accountOf(orderFrom(orderAfterSending(next, MENU, 6, stored).order), 0);
    return [total, due, surplus];
  };
  // The first sending comes to 10 for the pasta plus 2 × 25 for the seats. With both rolls
  // removed, only the 10 remains.
  expect(takeOut([pasta])).toEqual([10, 10, 0]);
  // One remaining roll is enough to keep both seats: 10 + 2 × 25 = 60.
  expect(takeOut([pasta, { ...roll, qty: 1 }])).toEqual([60, 60, 0]);
  // Seats chosen beyond those sold are a deliberate order, so three remain without any roll: 10 +
  // 3 × 25 = 85.
  expect(takeOut([pasta], {}, 3)).toEqual([85, 85, 0]);
  expect(takeOut([pasta], {}, 4, 4)).toEqual([110, 110, 0]);
  // The rolls were already served, so removing them from the cart does not cancel the seats.
  expect(takeOut([pasta], { carrello: [pasta, { ...roll, stato_kds: 'consegnato' }] })).toEqual([60, 60, 0]);
  // The table had paid 60 and now owes 10, which leaves a surplus of 50 and nothing due.
  expect(takeOut([pasta], { stato_pagamento: 'pagato' })).toEqual([10, 0, 50]);
});

test('a formula seat added after the online payment must be paid for, even without a dish', () => {
  const roll = dish('roll', 2, { prezzo: 0, is_ayce_item: true, ayce_formula: 'Sushi' });
  const send = (carrello: OrderLine[], seats: number, stored?: Order) => {
    const chosen = { Sushi: seats };
    const formulas = formulasAt({ menu: MENU, order: stored, covers: 4, chosen, holdsUp: () => false });
    const opened = { carrello: stored?.carrello ?? [], coperti: 4 };
    return orderFrom(
      orderAfterSending(sending({ carrello, opened, coperti: 4, formulas }), MENU, 5, stored).order,
    );
  };
  // Rolls cost 0 here, so the amount due divided by the seat price gives the number of unpaid
  // seats.
  const owed = (order: Order) => accountOf(order, 0).due / 25;
  // Marks the order and its lines as paid. With `isFormulaMarked` false, the formula entry gets no
  // mark of its own, and the seats must still count as paid.
  const paid = (order: Order, isFormulaMarked = true): Order => ({
    ...order,
    stato_pagamento: 'pagato',
    carrello: order.carrello.map((line) => ({ ...line, pagato_online: true })),
    formula_ayce: {
      Sushi: { ...order.formula_ayce.Sushi!, ...(isFormulaMarked && { pagato_online: true }) },
    },
  });
  for (const isFormulaMarked of [true, false]) {
    // The formula is sold to two guests first, and they order its dishes later.
    const seated = send([], 2);
    const first = paid(send([roll], 2, seated), isFormulaMarked);
    expect(owed(first)).toBe(0);
    const more = send(first.carrello, 3, first);
    expect([owed(more), more.stato_pagamento]).toEqual([1, 'da_pagare']);
    expect(owed(paid(more))).toBe(0);
    // The roll needs no further seat and costs nothing, so the debt stays at the one seat added
    // before.
    const withDish = send([...more.carrello, { ...roll, qty: 1, uscita: 2 }], 3, more);
    expect(owed(withDish)).toBe(1);
    expect(owed(paid(withDish, isFormulaMarked))).toBe(0);
    // The first seats are paid. Then another seat is added, without a dish.
    expect(owed(send(more.carrello, 4, paid(more)))).toBe(1);
  }
});

// Four guests sit at the table. In the second row, others have taken three seats, so the three
// wanted here do not fit and the error ends with the one that is left. In the last row, the
// earlier rolls have been served, so the same two seats can order again.
test.each([
  // Columns: case, seats already sent, rolls ordered here, rolls and seats ordered by others, expected seats or error
  ['seats are added for both', 0, 2, { rolls: 2, posti: 2 }, 4],
  ['up to the covers', 0, 3, { rolls: 3, posti: 3 }, 'FORMULA_FULL|Sushi|1'],
  ['seats already sold', 2, 2, { rolls: 2, posti: 2 }, 'FORMULA_FULL|Sushi|0'],
  ['the last round was served', 2, 2, { rolls: 2, posti: 2, stato_kds: 'consegnato' }, 2],
])(
  "two simultaneous orders share a formula's seats: %s",
  (_what, postiDb, qty, { rolls: portions, posti, ...marks }, outcome) => {
    const rolls = (qty: number, more = {}) =>
      dish('roll', qty, { prezzo: 0, is_ayce_item: true, ayce_formula: 'Sushi', ...more });
    const stored = orderFrom({
      coperti: 4,
      carrello: [rolls(portions, marks)],
      formula_ayce: { Sushi: { posti, prezzo_unitario: 25 } },
    });
    // The formula is built as if the table were still empty. `postiDb` is then replaced by the
    // row's value, the seats this dialog knew of when it opened.
    const [formula] = formulasAt({
      menu: MENU,
      order: null,
      covers: 4,
      chosen: { Sushi: qty },
      holdsUp: () => false,
    });
    const send = () =>
      orderAfterSending(
        sending({
          coperti: 4,
          opened: { carrello: [], coperti: 4 },
          carrello: [rolls(qty, { uscita: 2 })],
          formulas: [{ ...formula!, postiDb }],
        }),
        MENU,
        5,
        stored,
      ).order.formula_ayce.Sushi!.posti;
    if (typeof outcome === 'number') expect(send()).toBe(outcome);
    else expect(send).toThrow(outcome);
  },
);

test('a set menu renamed during the service keeps its old name at tables that already have it', () => {
  const renamed = menuFrom([
    { nome: 'Cena', nomi_precedenti: ['Sushi'], is_ayce: true, partita: 'speciale_1', prezzo_formula: 30 },
  ]);
  const formula_ayce = { Sushi: { posti: 2, prezzo_unitario: 25 } };
  const order = orderFrom({ coperti: 3, formula_ayce });
  // The seat is chosen under the old name even where the formula gets its new one, so the choice
  // must be matched through `nomi_precedenti`.
  const at = (menu: typeof renamed, stored: Order | null, cart: OrderLine[] = []) =>
    formulasAt({ menu, order: stored, cart, covers: 3, chosen: { Sushi: 1 }, holdsUp: () => false });
  const [formula] = at(renamed, order);
  expect(formula).toMatchObject({ nome: 'Sushi', postiDb: 2, prezzo: 25 });
  // Both names lead to the same formula, so lines that refer to either one find its seats.
  expect(byNames([formula!], renamed)).toEqual({ Cena: formula, Sushi: formula });
  // At a new table, the formula has its new name, unless dishes in the cart still refer to the old name.
  const roll = dish('roll', 1, { prezzo: 0, is_ayce_item: true, ayce_formula: 'Sushi' });
  expect([at(renamed, null)[0]!.nome, at(renamed, null, [roll])[0]!.nome]).toEqual(['Cena', 'Sushi']);
  // Meanwhile, a guest at this table has ordered the same formula under its new name.
  const begun = orderFrom({ coperti: 3, formula_ayce: { Cena: { posti: 1, prezzo_unitario: 30 } } });
  // This sending uses the old name, while the stored order already has the new one. The line has
  // to be renamed to match, or the table would hold the same formula twice.
  const late = sending({ coperti: 3, carrello: [roll], formulas: at(renamed, null, [roll]) });
  const { carrello, formula_ayce: seats } = orderAfterSending(late, renamed, 5, begun).order;
  expect(Object.keys(seats)).toEqual(['Cena']);
  expect(carrello[0]!.ayce_formula).toBe('Cena');
});

test('a formula is found by its current name first, and only then by a former name', () => {
  const menu = menuFrom([
    { nome: 'Cena', nomi_precedenti: ['Sushi'], is_ayce: true, partita: 'speciale_1', prezzo_formula: 30 },
    { nome: 'Sushi', partita: 'cucina' },
    { nome: 'Sushi', is_ayce: true, partita: 'speciale_2', prezzo_formula: 12 },
  ]);
  // The first category also matches, by its former name, and comes earlier in the menu. The
  // current name still wins.
  expect(formulaCalled(menu, 'Sushi')).toBe(menu[2]);
  // The remaining category called `Sushi` is not a formula, so it does not hide the one that used
  // to have this name.
  expect(formulaCalled(menu.slice(0, 2), 'Sushi')).toBe(menu[0]);
  // A formula that is switched off stays available only at tables that have begun it.
  const off = menu.with(2, { ...menu[2]!, is_ayce: false });
  const order = { formula_ayce: { Sushi: { posti: 1 } } } as unknown as Order;
  // The table's order switches the formula on again in the menu it gets. Without an order, the
  // very same array comes back, hence `toBe` below.
  expect(menuAtTable(off, order)).toEqual(menu);
  expect(menuAtTable(off, undefined)).toBe(off);
});

test('a formula moved to a station without formulas stays only at tables that have begun it', () => {
  // `with` copies the array, so the menu shared by the other tests stays unchanged.
  const moved = MENU.with(1, { ...MENU[1]!, partita: 'griglia' });
  const order = orderFrom({ formula_ayce: { Sushi: { posti: 1, prezzo_unitario: 25 } } });
  const sushiAt = (at?: Order) => menuAtTable(moved, at)[1]!;
  expect([isFormula(sushiAt(order)), isFormula(sushiAt())]).toEqual([true, false]);
  // The table keeps the formula, but its dishes go to the new station: the old one is not
  // restored.
  expect(sushiAt(order).partita).toBe('griglia');
});

test('formulas cannot have more seats than the table has guests, but seats already sent stay', () => {
  const menu = menuFrom([
    { nome: 'A', is_ayce: true, prezzo_formula: 28 },
    { nome: 'B', is_ayce: true, prezzo_formula: 20 },
  ]);
  const at = (covers: number, chosen: Record<string, number>, stored = {}) =>
    formulasAt({ menu, order: orderFrom({ formula_ayce: stored }), covers, chosen, holdsUp: () => false });
  const seats = (...table: Parameters<typeof at>) => at(...table).map(({ postiEffettivi }) => postiEffettivi);
  // Six seats are wanted for four guests. B keeps its three, and A is cut to the one that is left.
  expect(seats(4, { A: 3, B: 3 })).toEqual([1, 3]);
  // Four seats of A were sent before the table shrank to three guests. They stay, and B gets 0
  // rather than a negative number.
  expect(seats(3, { B: 1 }, { A: { posti: 4 } })).toEqual([4, 0]);
  // The seat already sold at 25 sets the price at this table, not the 28 now on the menu.
  expect(at(4, {}, { A: { posti: 1, prezzo_unitario: 25 } })[0]!.prezzo).toBe(25);
});
