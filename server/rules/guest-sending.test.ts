/*
 * Checks that the way the guests' page splits a cart fits the rules in `firestore.rules`. `send`
 * builds a menu and a cart as plain objects, splits the cart and plays the commits in order: each
 * becomes a set of document changes, goes to the guard, and leaves its order and menu as the start
 * of the next. No database takes part, since lookups answer from a small fixed list.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { guestOrder } from '../../app/guestmenu/guest-order';
import { inSendings } from '../../app/guestmenu/sending-size';
import { menuFrom, sell, stationOf } from '../../app/ordering/menu';
import { type OrderLine, orderFrom } from '../../app/ordering/order';
import type { Fields, StoredDocument, Value } from '../documents/model';
import { MAX_EXPRESSIONS } from '../documents/permission';
import { documentGuard } from './guard';

// The access rules can evaluate only a limited number of expressions for each request. So the guests' page sends large
// orders in parts.

const guard = documentGuard(readFileSync('firestore.rules', 'utf8'));
const STORE = 'anagrafica_locali/Bar';
/**
 * A category's number picks its station here, so `send` can take at most six categories.
 */
const STATIONS = ['cucina', 'pizzeria', 'bar', 'griglia', 'dolci', 'senza_glutine'];

/**
 * Numbers become `integerValue`, so test data must use whole numbers. Arrays are tested before
 * objects because they are objects too, and both null and undefined end as `nullValue`.
 */
function inFields(thing: unknown): Value {
  if (typeof thing === 'string') return { stringValue: thing };
  if (typeof thing === 'number') return { integerValue: String(thing) };
  if (typeof thing === 'boolean') return { booleanValue: thing };
  if (Array.isArray(thing)) return { arrayValue: { values: thing.map(inFields) } };
  return thing ? { mapValue: { fields: fieldsOf(thing) } } : { nullValue: null };
}
const fieldsOf = (record: object): Fields =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, inFields(value)]));
const documentOf = (path: string, record: object): StoredDocument => ({
  path: `${STORE}/${path}`,
  fields: fieldsOf(record),
  createTime: 1,
  updateTime: 1,
});

const printers = STATIONS.map((_, place) => ({ ip: `10.0.0.${place}` }));
const others = [
  documentOf('config/comande_prefs', { self_order_attivo: true }),
  documentOf('config/stampanti', { lista: printers }),
  documentOf('comande_attive/1', {}),
];
/**
 * Paths outside the list give undefined. The list stays the same while the commits are played.
 */
const lookup = (path: string) => others.find((one) => one.path === path);

/**
 * Orders one portion of every dish, in as many commits as the guests' page needs. Returns for each commit its number of
 * order lines, whether the rules allow it, and how many expressions they evaluate.
 */
function send(categories: number, dishes: number, formulas: number, stock?: number) {
  // `scorta_limite` is left out entirely when no stock is given. Formulas hold no dishes, so they
  // add nothing to the cart built from this menu.
  const stored = [
    ...Array.from({ length: categories }, (_, category) => ({
      nome: `${category}`,
      partita: STATIONS[category],
      prodotti: Array.from({ length: dishes }, (_, dish) => ({
        id_catalogo: `${category} ${dish}`,
        nome: 'Piatto',
        prezzo: 9,
        ...(stock !== undefined && { scorta_limite: stock }),
      })),
    })),
    ...Array.from({ length: formulas }, (_, place) => ({
      nome: `Formula ${place}`,
      partita: 'speciale_1',
      is_ayce: true,
      prezzo_formula: 20,
      prodotti: [],
    })),
  ];
  const cart: OrderLine[] = stored.flatMap(({ prodotti }) =>
    prodotti.map(({ id_catalogo: id, nome, prezzo }) => ({
      id,
      nome,
      prezzo,
      prezzo_base: prezzo,
      qty: 1,
      note: '',
    })),
  );
  // At most two formulas get a line in the cart, however many the menu has. One category of 6
  // dishes with 2 formulas therefore gives 8 lines.
  for (let place = 0; place < Math.min(formulas, 2); place++)
    cart.push({
      ...{ id: `roll ${place}`, nome: 'Roll', prezzo: 0, prezzo_base: 0, qty: 1, note: '' },
      ...{ is_ayce_item: true, ayce_formula: `Formula ${place}`, ayce_partita: 'speciale_1' },
    });
  const asked = { sala: 'Sala', tavolo: '1', covers: 9, perCover: 2, method: 'cassa', seats: {} } as const;
  // The table already has an order: the rules evaluate more expressions for an addition than for a new order.
  const opened = {
    ...asked,
    operatore: '📱 Cliente QR',
    stato_pagamento: 'da_pagare',
    coperti: 9,
    carrello: [],
  };
  // `order` and `menu` carry the state from one commit to the next, so the callback below depends
  // on running in order.
  let order: Record<string, unknown> = { ...opened, formula_ayce: {} };
  let menu = stored as object[];
  // The cart is split once, against the full menu, whereas each order is built against the menu
  // that earlier commits left.
  return inSendings(cart, menuFrom(stored)).map((lines) => {
    const { fields } = guestOrder({ ...asked, cart: lines }, menuFrom(menu), 1, order);
    const next = { ...order, ...fields };
    // Getting back the same menu object means that nothing in it changed, and the commit then has
    // no menu write to be checked.
    const left = sell(menu as never, new Map(lines.map(({ id, qty }) => [id, qty])));
    // A set, so that several lines for one station lead to a single print job. 'cassa' gets one
    // more job below.
    const stations = new Set(lines.map((line) => stationOf(menuFrom(stored), line.id, line)));
    // Each entry is a path with its content before and after. The remainder keeps the printer
    // index in range: with six printers, place 6 goes back to index 0.
    const changes: [string, object | undefined, object][] = [
      ['comande_attive/1', order, next],
      ['tavoli_aperti/a', { comanda: '1', invii: [] }, { comanda: '1', invii: ['a'] }],
      ...(left === (menu as unknown)
        ? []
        : [['config/comande_menu', { menu }, { menu: left }] as [string, object, object]]),
      ...[...stations, 'cassa'].map((_, place): [string, undefined, object] => [
        `spooler_stampe/a-${place % printers.length}`,
        undefined,
        { printerIp: printers[place % printers.length]!.ip },
      ]),
    ];
    // Print jobs have no `before`, so the guard judges them as 'create' and the other changes as
    // 'update'. The caller is null, and both lookups read the same fixed list.
    const verdicts = changes.map(([path, before, after]) =>
      guard.write(
        null,
        {
          path: `${STORE}/${path}`,
          before: before && documentOf(path, before),
          after: documentOf(path, after),
        },
        lookup,
        lookup,
      ),
    );
    // Must follow the verdicts, which need the state before this commit. The cart is read back
    // through `orderFrom`, so the next part is added to the order in the form that function gives.
    order = { ...next, carrello: orderFrom(next).carrello };
    menu = left;
    // The expressions of all writes are added up, because the test holds the limit against the
    // commit as a whole.
    return {
      lines: lines.length,
      allowed: verdicts.every(({ allowed }) => allowed),
      expressions: verdicts.reduce((sum, { expressions }) => sum + expressions, 0),
    };
  });
}

it("the guests' page splits large orders into parts that the access rules can check", () => {
  // Runs 250 combinations, up to 42 dishes and 2 formula lines. The message names the combination
  // and the part that failed.
  for (const categories of [1, 2, 3, 4, 6])
    for (const dishes of [1, 2, 3, 5, 7])
      for (const formulas of [0, 1, 2, 7, 18])
        for (const stock of [undefined, 5])
          for (const part of send(categories, dishes, formulas, stock))
            expect(
              [part.allowed, part.expressions <= MAX_EXPRESSIONS],
              `${categories} ${dishes} ${formulas} ${stock} ${JSON.stringify(part)}`,
            ).toEqual([true, true]);
  // Exact sizes guard against splitting too eagerly, which the limit check above would not notice:
  // 3 categories of 2 dishes must stay one part of 6, and 4 of 5 without stock one part of 20.
  const sizes = (...order: Parameters<typeof send>) => send(...order).map(({ lines }) => lines);
  expect(sizes(3, 2, 0, 5)).toEqual([6]);
  expect(sizes(1, 6, 2, 5)).toEqual([8]);
  expect(sizes(4, 5, 0)).toEqual([20]);
});
