import { expect, test } from 'vitest';
import {
  capacityOf,
  checkIsBulk,
  daysHeld,
  emptiesOf,
  inOrder,
  levelOf,
  percentFull,
  roomIn,
  type StockEntry,
  UNKNOWN_EMPTY,
  visibleStock,
  withEmpty,
  withFull,
  withoutEmpties,
  withoutEmptyOf,
  withoutFull,
} from './stock';

const A = { lotto: 'A', scadenza: null, matricola: null, data_consegna: 1 };
const B = { ...A, lotto: 'B' };

test('the name of a gas tells whether it is in a fixed tank or in cylinders', () => {
  const names = ['Bulk CO2', 'Serbatoio Azoto', 'CISTERNA 1', 'Impianto fisso', 'CO2 10kg', ''];
  expect(names.map(checkIsBulk)).toEqual([true, true, true, true, false, false]);
});

test("a store supplied by a warehouse sees the warehouse's cylinders and its own tanks", () => {
  // A gas with `is_bulk` is a tank, even if its name does not say so.
  const serving = { 'CO2 10kg': { pieni: [A] }, 'Bulk CO2': {}, Elio: { is_bulk: true } };
  const own = { Azoto: { is_bulk: true }, 'Miscela 70/30': { pieni: [B] } };
  expect(visibleStock(own, serving)).toEqual({ 'CO2 10kg': { pieni: [A] }, Azoto: { is_bulk: true } });
  expect(inOrder({ co2: 1, CO2: 2, Azoto: 3 }).map(([name]) => name)).toEqual(['Azoto', 'CO2', 'co2']);
});

test('of several equal cylinders, only one is removed, wherever it is in the list', () => {
  // The database may return a cylinder's fields in another order than they were saved.
  const stored = { matricola: null, lotto: 'B', data_consegna: 1, scadenza: null };
  const entry = withFull({ pieni: [A] }, [stored, B]);
  expect(withoutFull(entry, B)?.pieni).toEqual([A, B]);
  expect(withoutFull({ pieni: [A] }, B)).toBeNull();
  expect(withoutFull(undefined, B)).toBeNull();
});

test('empty cylinders that are stored only as a number are listed and can be returned', () => {
  const old: StockEntry = { pieni: [], vuoti: 3 };
  expect(emptiesOf(old)).toEqual([UNKNOWN_EMPTY, UNKNOWN_EMPTY, UNKNOWN_EMPTY]);
  const one = { ...A, locale_origine: 'Bar' };
  const more = withEmpty(old, one, 'Deposito');
  expect(more).toMatchObject({ vuoti: 0, vuoti_list: [{ locale_origine: 'Deposito' }, {}, {}, one] });
  expect(withoutEmptyOf({ CO2: { vuoti: 0 } }, 'CO2', 5).CO2?.vuoti_list).toEqual([]);

  // A return removes only the empty cylinders that the user has confirmed. It fails if one of them is already gone.
  expect(withoutEmpties(more, emptiesOf(more).slice(0, 3))?.vuoti_list).toEqual([one]);
  expect(withoutEmpties(old, emptiesOf(old))?.vuoti_list).toEqual([]);
  expect(withoutEmpties(old, [one])).toBeNull();
});

test('cancelling a replacement removes the empty cylinder, even if stored under another gas', () => {
  const first = { ...A, data_scarico: 5 };
  const second = { ...B, data_scarico: 6 };
  const stock = { CO2: { vuoti_list: [first, second] }, Azoto: { vuoti_list: [{ ...A, data_scarico: 7 }] } };
  const left = (moment: number) =>
    Object.values(withoutEmptyOf(stock, 'CO2', moment)).map(({ vuoti_list }) => vuoti_list);
  expect(left(5)).toEqual([[second], stock.Azoto.vuoti_list]);
  expect(left(7)).toEqual([[first, second], []]);
  // The empty cylinder of this replacement has already been returned, so the last empty one is removed instead.
  expect(left(4)).toEqual([[first], stock.Azoto.vuoti_list]);
  expect(withoutEmptyOf(stock, 'Elio', 4)).toEqual(stock);
});

test.each([
  [{ current_kg: 25 }, 100, 75, 25],
  [{ max_kg: 0, current_kg: 120 }, 100, 0, 100],
  [{ max_kg: 200, current_kg: 150 }, 200, 50, 75],
  [{ max_kg: -5 }, 100, 100, 0],
])('tank %j takes %i kg, has room for %i and is filled to %i %%', (tank, capacity, room, filled) => {
  expect([capacityOf(tank), roomIn(tank), percentFull(levelOf(tank), capacityOf(tank))]).toEqual([
    capacity,
    room,
    filled,
  ]);
});

test("a cylinder's days in stock are full 24-hour periods since its delivery", () => {
  const noon = new Date(2026, 2, 10, 12).getTime();
  const days = [11, 36, 24 * 30].map((hours) => daysHeld({ data_consegna: noon }, noon + hours * 3_600_000));
  expect(days).toEqual([0, 1, 30]);
  expect(daysHeld({}, noon)).toBeNull();
});
