import { expect, test } from 'vitest';
import { type Category, menuFrom } from '../ordering/menu';
import { type OpenOrder, orderFrom } from '../ordering/order';
import type { BoardTab } from './display-state';
import { ticketsFor } from './display-tickets';
import { finishCourse, markDish, restoreCourse, withBrought } from './marks';
import { stationWork } from './station-work';
import { typedStock, withStock } from './stock';

const NOW = Date.parse('2026-12-25T19:00');
const MINUTE = 60_000;

const MENU = menuFrom([
  { nome: 'Piatti', prodotti: [{ id_catalogo: 'pasta' }, { id_catalogo: 'carne' }] },
  { nome: 'Pizze', partita: 'pizzeria', prodotti: [{ id_catalogo: 'pizza' }] },
  {
    nome: 'Sushi',
    partita: 'speciale_1',
    is_ayce: true,
    prodotti: [{ id_catalogo: 'tè', tipo_ayce: 'bibita' }],
  },
  { nome: 'Coperti', partita: 'nessuna', prodotti: [{ id_catalogo: 'pane' }] },
]);

const tableOrder = (fields: object): OpenOrder => ({
  id: 'order',
  ...orderFrom({
    sala: 'Sala',
    tavolo: '1',
    ultima_chiamata: 'uscita_1',
    carrello: [{ id: 'pasta' }],
    timestamp_invio: NOW - MINUTE,
    timestamp_modifica: NOW - MINUTE,
    ...fields,
  }),
});
const takeaway = (fields: object) => tableOrder({ sala: 'ASPORTO', tipo_ordine: 'asporto', ...fields });

const board = (orders: OpenOrder[], station = 'cucina', tab: BoardTab = 'attivi') =>
  ticketsFor(station, tab, orders, MENU, NOW).map(
    ({ order, course, call }) => `${order.tavolo} ${course} ${call}`,
  );

test.each<[what: string, fields: object, tab: BoardTab | undefined, call?: string]>([
  ['due in 3 hours', { orario_ritiro: '22:00' }, 'futuri', 'later'],
  [
    'due in 3 hours, with the customer here',
    { orario_ritiro: '22:00', forza_chiamata_asporto: true },
    'attivi',
    'at once',
  ],
  [
    'of tomorrow, called',
    { orario_ritiro: '19:00', data_ritiro: '2026-12-26', forza_chiamata_asporto: true },
    'futuri',
    'later',
  ],
  ['due in 2 hours', { orario_ritiro: '21:00' }, 'attivi', 'planned'],
  ['due in 6 minutes', { orario_ritiro: '19:06' }, 'attivi', 'planned'],
  ['due in 5 minutes', { orario_ritiro: '19:05' }, 'attivi', 'at once'],
  ['due long ago', { orario_ritiro: '12:00' }, 'attivi', 'at once'],
  ['of yesterday', { orario_ritiro: '22:00', data_ritiro: '2026-12-24' }, 'attivi', 'at once'],
  ['without a time', {}, 'attivi', 'planned'],
  ['with an odd time', { orario_ritiro: 'presto' }, 'attivi', 'planned'],
  ['in the trash', { cestinato: true }, undefined],
])('a takeaway %s: tab $2, marked as $3', (_, fields, tab, call) => {
  const order = takeaway({ tavolo: 'Ada', ...fields });
  for (const one of ['attivi', 'futuri', 'completati'] as const)
    expect(board([order], 'cucina', one)).toEqual(one === tab ? [`Ada 1 ${call}`] : []);
  const { now, waiting } = stationWork(MENU, [order], {}, NOW)[0]!;
  expect(now + waiting).toBe(tab === 'attivi' ? 1 : 0);
});

test('the kitchen display shows urgent orders first, except takeaways that are an hour overdue', () => {
  const orders = [
    takeaway({ tavolo: 'tonight', orario_ritiro: '20:30' }),
    takeaway({ tavolo: 'forgotten', orario_ritiro: '18:00' }),
    takeaway({ tavolo: 'late', orario_ritiro: '18:01' }),
    tableOrder({ tavolo: 'table', timestamp_invio: NOW - 30 * MINUTE }),
    takeaway({ tavolo: 'here', orario_ritiro: '20:45', forza_chiamata_asporto: true }),
    tableOrder({ tavolo: 'guests', ultima_chiamata: '', timestamp_invio: NOW - 90 * MINUTE }),
  ];
  expect(board(orders).map((ticket) => ticket.split(' ')[0])).toEqual([
    'late',
    'table',
    'here',
    'guests',
    'forgotten',
    'tonight',
  ]);
});

const DINNER = [
  { id: 'pasta', uscita: 2 },
  { id: 'pizza' },
  { id: 'carne' },
  { id: 'tè', is_ayce_drink_inclusa: true },
  { id: 'pane' },
];

test('a station sees called and waiting courses, and finished ones for three hours', () => {
  const order = tableOrder({ carrello: DINNER });
  expect(board([order])).toEqual(['1 1 now', '1 2 waiting']);
  expect(board([order], 'pizzeria')).toEqual(['1 1 now']);
  expect(board([order], 'bar')).toEqual(['1 1 now']);
  expect(board([order], 'speciale_1')).toEqual([]);

  // After the second course was called, a guest adds a dish to the first one.
  expect(board([{ ...order, chiamate_uscite: { 1: 5, 2: 1 } }])).toEqual(['1 1 now', '1 2 now']);

  const done = { ...order, uscite_smarcate: { cucina: [1] }, uscite_ripristinate: { cucina: [2] } };
  expect(board([done])).toEqual(['1 2 recalled']);
  expect(board([done], 'cucina', 'completati')).toEqual(['1 1 done']);
  const old = { ...done, timestamp_modifica: NOW - 181 * MINUTE };
  expect(board([old], 'cucina', 'completati')).toEqual([]);

  const work = (orders: OpenOrder[], seen = {}) =>
    stationWork(MENU, orders, seen, NOW).map((one) => [
      one.station,
      one.now,
      one.waiting,
      one.done,
      one.isNew,
    ]);
  expect(work([order])).toEqual([
    ['cucina', 1, 1, 0, true],
    ['pizzeria', 1, 0, 0, true],
    ['speciale_1', 0, 0, 0, false],
    ['bar', 1, 0, 0, true],
  ]);
  expect(work([done], { cucina: NOW })[0]).toEqual(['cucina', 0, 1, 1, false]);
  expect(work([old])[0]).toEqual(['cucina', 0, 1, 0, true]);
  expect(stationWork([], [], {}, NOW)).toMatchObject([{ station: 'cucina', now: 0 }]);
  // The station already knows this order, and has a dish in course 2. Only a call of that course is news for it.
  const sent = { timestamp_invio: NOW - 9 * MINUTE, carrello: [{ id: 'pasta', uscita: 2 }] };
  const seen = { cucina: NOW - 5 * MINUTE };
  expect(work([tableOrder({ ...sent, ultima_chiamata: 'uscita_2' })], seen)[0]?.at(-1)).toBe(true);
  expect(work([tableOrder({ ...sent, ultima_chiamata: 'uscita_3' })], seen)[0]?.at(-1)).toBe(false);
});

const marksOf = ({ carrello }: { carrello?: OpenOrder['carrello'] } = {}) =>
  carrello?.map(({ stato_kds }) => stato_kds ?? null);

test('marking the last dish of a course as ready finishes the course at that station', () => {
  const order = tableOrder({
    carrello: [
      { id: 'pizza', nome: 'a', stato_kds: 'consegnato' },
      { id: 'pizza', note: 'b', stato_kds: 'pronto' },
      { id: 'pizza', note: 'c' },
      { id: 'pasta', stato_kds: 'pronto' },
      { id: 'pizza', uscita: 2, stato_kds: 'pronto' },
    ],
    uscite_smarcate: { pizzeria: [3], cucina: [1] },
  });
  const finished = markDish(order, order, 2, true, 'pizzeria', MENU);
  expect(marksOf(finished)).toEqual(['consegnato', null, null, 'pronto', 'pronto']);
  expect(finished?.uscite_smarcate).toEqual({ pizzeria: [3, 1], cucina: [1] });

  const undone = markDish(order, order, 1, false, 'pizzeria', MENU);
  expect(marksOf(undone)).toEqual(['consegnato', null, null, 'pronto', 'pronto']);
  expect(undone).not.toHaveProperty('uscite_smarcate');

  // If a waiter has already served all dishes, finishing the course also marks it as picked up.
  const brought = tableOrder({ carrello: [{ id: 'pizza', stato_kds: 'consegnato' }] });
  expect(finishCourse(brought, brought, { station: 'pizzeria', course: 1 }, MENU)).toMatchObject({
    uscite_smarcate: { pizzeria: [1] },
    uscite_consegnate: { pizzeria: [1] },
  });

  // All dishes of a finished course were served one by one, so the course counts as picked up.
  const ready = { ...brought, uscite_smarcate: { pizzeria: [1], cucina: [1] } };
  expect(withBrought(ready, MENU)).toEqual({ pizzeria: [1] });
  const isOnItsWay = {
    ...ready,
    carrello: [...ready.carrello, ...tableOrder({ carrello: [{ id: 'pizza' }] }).carrello],
  };
  expect(withBrought(isOnItsWay, MENU)).toEqual({});

  expect(restoreCourse({ ...order, ...finished }, { station: 'pizzeria', course: 1 })).toEqual({
    uscite_smarcate: { pizzeria: [3], cucina: [1] },
    uscite_ripristinate: { pizzeria: [1] },
  });
});

test('dishes added while the cook marks another one as ready are not marked with it', () => {
  const seen = tableOrder({ carrello: [{ id: 'pasta' }, { id: 'carne' }] });
  const stationCourse = { station: 'cucina', course: 1 };
  const added = tableOrder({
    carrello: [{ id: 'pizza' }, { id: 'pasta' }, { id: 'carne' }, { id: 'pasta', note: 'x' }],
  });
  expect(marksOf(markDish(added, seen, 1, true, 'cucina', MENU))).toEqual([null, null, 'pronto', null]);
  expect(finishCourse(added, seen, stationCourse, MENU)).toBeUndefined();
  const more = tableOrder({ carrello: [{ id: 'pasta', qty: 2 }, { id: 'carne' }] });
  expect(markDish(more, seen, 0, true, 'cucina', MENU)).toBeUndefined();
  expect(finishCourse(more, seen, stationCourse, MENU)).toBeUndefined();
  const less = tableOrder({ carrello: [{ id: 'carne' }, { id: 'pizza' }] });
  expect(finishCourse(less, seen, stationCourse, MENU)?.uscite_smarcate).toEqual({ cucina: [1] });
});

test('dishes for an unknown station appear on the display of the main kitchen', () => {
  const menu = menuFrom([
    { nome: 'Focacce', partita: 'Forno', prodotti: [{ id_catalogo: 'focaccia' }] },
    { nome: 'Celiaci', partita: 'Senza Glutine', prodotti: [{ id_catalogo: 'riso' }] },
  ]);
  const order = tableOrder({ carrello: [{ id: 'focaccia', partita: 'forno' }, { id: 'riso' }] });
  expect(stationWork(menu, [order], {}, NOW).map(({ station, now }) => [station, now])).toEqual([
    ['cucina', 1],
    ['senza_glutine', 1],
  ]);
});

test('the stock of a dish applies in all its categories', () => {
  expect(['', '0', '2.7', '-1', 'x'].map(typedStock)).toEqual([null, 0, 2, null, null]);
  const stocks = (menu: Category[]) =>
    menu.flatMap(({ prodotti }) =>
      prodotti.map((dish) => [dish.id_catalogo, dish.scorta_limite, dish.esaurito]),
    );
  const moved = [MENU[1]!, MENU[0]!, { ...MENU[0]!, nome: 'Pranzo' }];
  expect(stocks(withStock(moved, 'carne', 0))).toEqual([
    ['pizza', undefined, undefined],
    ['pasta', undefined, undefined],
    ['carne', 0, true],
    ['pasta', undefined, undefined],
    ['carne', 0, true],
  ]);
});
