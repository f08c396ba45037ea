import { expect, test } from 'vitest';
import { menuFrom } from '../../ordering/menu';
import { type OpenOrder, orderFrom } from '../../ordering/order';
import {
  byDay,
  byHour,
  isAllCollected,
  takeawayLabel,
  takeaways,
  timeInTrash,
  wholeHours,
} from './takeaway-orders';

const TODAY = '2026-12-25';
const order = (cliente_nome: string, data_ritiro?: string, orario_ritiro?: string): OpenOrder => ({
  ...orderFrom({ tipo_ordine: 'asporto', cliente_nome, data_ritiro, orario_ritiro }),
  id: cliente_nome,
});

test('orders stand in the order in which they must be ready, today by the hour and later by the day', () => {
  const orders = [
    order('whenever', TODAY),
    order('late lunch', TODAY, '13:10'),
    order('new year', '2027-01-01', '12:00'),
    order('second', TODAY, '12:40'),
    order('first', undefined, '12:05'),
    order('forgotten', '2026-12-24', '20:00'),
    order('tomorrow evening', '2026-12-26', '20:00'),
    order('tomorrow noon', '2026-12-26', '12:00'),
  ];
  const shown = (groups: ReturnType<typeof byHour>) =>
    groups.map(({ key, orders }) => [key, ...orders.map(({ id }) => id)]);
  expect(shown(byHour(orders, TODAY))).toEqual([
    ['12:00', 'first', 'second'],
    ['13:00', 'late lunch'],
    ['20:00', 'forgotten'],
    ['Senza Orario', 'whenever'],
  ]);
  expect(shown(byDay(orders, TODAY))).toEqual([
    ['2026-12-26', 'tomorrow noon', 'tomorrow evening'],
    ['2027-01-01', 'new year'],
  ]);
});

test('a label names the day only where that is not today', () => {
  const wish = { cliente_nome: 'Ada', orario_ritiro: '20:30' };
  expect(takeawayLabel({ ...wish, data_ritiro: TODAY }, TODAY)).toBe('Ada - 20:30');
  expect(takeawayLabel({ ...wish, data_ritiro: '2026-12-26' }, TODAY)).toBe('Ada - 20:30 (26/12)');
});

test('an order is collected when each dish is, by itself or with its course', () => {
  const menu = menuFrom([{ nome: 'Pizze', partita: 'pizzeria', prodotti: [{ id_catalogo: 'pizza' }] }]);
  const isCollected = (fields: object) => isAllCollected(orderFrom(fields), menu);
  const carrello = [{ id: 'pasta', stato_kds: 'consegnato' }, { id: 'pizza' }];
  expect(isCollected({ carrello: [] })).toBe(false);
  expect(isCollected({ carrello, uscite_consegnate: { cucina: [1] } })).toBe(false);
  expect(isCollected({ carrello, uscite_consegnate: { pizzeria: [1] } })).toBe(true);
  expect(isCollected({ carrello, uscite_consegnate: [1] })).toBe(false);
});

test('the trash keeps an order for a day', () => {
  const now = Date.parse('2026-12-25T12:00');
  const left = (binned?: number) =>
    timeInTrash(orderFrom({ timestamp_eliminazione: binned && now - binned * 60_000 }), now);
  expect([left(0.001), left(23.5 * 60), left(24 * 60)].map(wholeHours)).toEqual([23, 0, 0]);
  expect(left(24 * 60 + 1)).toBeLessThan(0);
  expect(left()).toBeLessThan(0);
  const binned = { ...order('gone'), cestinato: true };
  expect(takeaways([order('there'), binned]).map(({ id }) => id)).toEqual(['there']);
  expect(takeaways([order('there'), binned], true)).toEqual([binned]);
});
