import { expect, test, vi } from 'vitest';
import { detectClockOffset, storeNow } from '../../ground/clock';
import { isCalled } from '../../kitchen/urgency';
import { menuFrom } from '../../ordering/menu';
import { type OpenOrder, orderFrom } from '../../ordering/order';
import { automaticDayOf, dayOfTime } from '../expected-day';
import {
  byDay,
  byHour,
  isAllCollected,
  takeawayLabel,
  takeaways,
  timeInTrash,
  whenText,
  wholeHours,
} from './takeaway-orders';

const TODAY = '2026-12-25';
const order = (cliente_nome: string, data_ritiro?: string, orario_ritiro?: string): OpenOrder => ({
  ...orderFrom({ tipo_ordine: 'asporto', cliente_nome, data_ritiro, orario_ritiro }),
  id: cliente_nome,
});

test("today's orders are grouped by hour, later ones by day", () => {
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

test('orders for after midnight are listed with the evening before', () => {
  const orders = [
    order('tomorrow evening', '2026-12-26', '20:00'),
    order('night', '2026-12-26', '00:30'),
    order('late', TODAY, '23:15'),
    order('of last night', TODAY, '00:10'),
  ];
  const shown = (groups: ReturnType<typeof byHour>) =>
    groups.map(({ key, orders }) => [key, ...orders.map(({ id }) => id)]);
  expect(shown(byHour(orders, TODAY, TODAY))).toEqual([
    ['00:00', 'of last night'],
    ['23:00', 'late'],
    ['00:00', 'night'],
  ]);
  expect(shown(byDay(orders, TODAY, TODAY))).toEqual([['2026-12-26', 'tomorrow evening']]);
  // At 00:20 it is a new day, but the staff still work the evening before.
  expect(shown(byHour(orders, '2026-12-26', TODAY))).toEqual([
    ['00:00', 'of last night'],
    ['23:00', 'late'],
    ['00:00', 'night'],
    ['20:00', 'tomorrow evening'],
  ]);
});

test.each([
  ['2026-12-31T23:40', '00:30', '2027-01-01'],
  ['2026-12-31T23:40', '23:10', '2026-12-31'],
  ['2026-12-31T13:00', '12:30', '2026-12-31'],
  ['2026-12-31T13:00', '00:30', '2027-01-01'],
  ['2026-12-31T11:00', '00:30', '2027-01-01'],
  ['2027-01-01T00:20', '00:40', '2027-01-01'],
  ['2028-02-28T22:00', '01:00', '2028-02-29'],
  ['2026-12-31T23:40', '', '2026-12-31'],
])('at %s, an order for "%s" gets the day %s', (now, time, day) => {
  expect(dayOfTime(time, new Date(now))).toBe(day);
});

test.each([
  ['2027-01-01', '00:30', true],
  ['2026-12-31', '20:15', true],
  ['2027-01-01', '08:00', false],
  ['2027-01-02', '00:30', false],
])('at 21:10, a new time may change the day of "%s %s": %s', (day, time, changes) => {
  expect(automaticDayOf(day, time, new Date('2026-12-31T21:10'))).toBe(changes ? day : '');
});

test.each([
  ['a day ahead', '2026-03-25T19:00+01:00'],
  ['a year behind', '2025-03-24T19:00+01:00'],
  ['in Bangkok', '2026-03-24T19:00+01:00', 'Asia/Bangkok'],
])('an order for tonight gets the right day on a device %s', (_, shown, zone = 'Europe/Rome') => {
  vi.stubEnv('TZ', zone);
  vi.useFakeTimers({ now: new Date(shown) });
  const headers = new Headers({ date: new Date('2026-03-24T19:00+01:00').toUTCString() });
  detectClockOffset(headers, Date.now());
  expect([dayOfTime('20:30'), dayOfTime('00:30')]).toEqual(['2026-03-24', '2026-03-25']);
  const tonight = order('Ada', '2026-03-24', '20:30');
  expect([byHour([tonight]).length, byDay([tonight]).length]).toEqual([1, 0]);
  expect(isCalled(tonight, +storeNow())).toBe(false);
  expect(isCalled(tonight, +storeNow() + 90 * 60_000)).toBe(true);
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test('the time of an order includes the day, unless it is today', () => {
  expect(whenText({ orario_ritiro: '20:30' }, TODAY)).toBe('20:30');
  expect(whenText({ data_ritiro: '2026-12-26' }, TODAY)).toBe('(26/12)');
});

test('the label of an order includes the day, unless it is today', () => {
  const wish = { cliente_nome: 'Ada', orario_ritiro: '20:30' };
  expect(takeawayLabel({ ...wish, data_ritiro: TODAY }, TODAY)).toBe('Ada - 20:30');
  expect(takeawayLabel({ ...wish, data_ritiro: '2026-12-26' }, TODAY)).toBe('Ada - 20:30 (26/12)');
});

test('a takeaway order counts as collected only once all its dishes are collected', () => {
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
