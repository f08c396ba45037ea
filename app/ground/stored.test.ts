import { afterEach, expect, test, vi } from 'vitest';
import {
  asCost,
  asDay,
  asDeadline,
  asList,
  asMap,
  asMeasure,
  asNumber,
  asPrice,
  asRecords,
  asText,
  asTexts,
  changeable,
  isDay,
  settle,
} from './stored';

const time = (moment: Date) => ({ toMillis: () => moment.getTime() });

test('fields of the wrong type are converted or removed, and unknown fields stay', () => {
  const kinds = { pin: asText, role: asText, stores: asTexts, modules: asMap };
  expect(settle({ pin: 42, role: ['x'], stores: 'ALL', modules: 'x', more: 1 }, kinds)).toEqual({
    pin: '42',
    stores: ['ALL'],
    more: 1,
  });
  // An unreadable list of stores becomes an empty one. If it counted as missing, the user could enter all stores.
  expect(settle({ stores: 7 }, kinds)).toEqual({ stores: [] });
  expect(settle({}, kinds)).toEqual({});
});

test.each([
  ['2026-03-05', '2026-03-05'],
  ['2026-03-05T10:30', '2026-03-05'],
  ['2026-03-05 10:30', '2026-03-05'],
  ['2026-3-5', '2026-03-05'],
  ['31/12/2024', '2024-12-31'],
  ['5/3/2026, 09:15:00', '2026-03-05'],
  ['31.12.2024', '2024-12-31'],
  ['2026-03-04T23:30:00.000Z', '2026-03-05'],
  ['2026-03-05T00:30:00+01:00', '2026-03-05'],
  [time(new Date('2026-03-04T23:30Z')), '2026-03-05'],
  [Date.parse('2026-03-04T23:30Z'), '2026-03-05'],
  [{ seconds: Date.parse('2026-03-04T23:30Z') / 1000, nanoseconds: 0 }, '2026-03-05'],
  ['2026-13-05', undefined],
  ['31/6/2026', undefined],
  ['3/24/2026', undefined],
  ['fine anno', undefined],
  [20260305, undefined],
])('%j is the day %s', (stored, day) => {
  vi.stubEnv('TZ', 'Europe/Rome');
  expect(asDay(stored)).toBe(day);
  if (day) expect(asDeadline(stored)).toBe(day);
});

test('an unreadable number never counts as 0, and an unreadable expiry date never as missing', () => {
  for (const read of [asMeasure, asPrice, asCost]) {
    for (const missing of [undefined, null, '', ' ']) expect(read(missing)).toBeUndefined();
    for (const odd of ['max 4', '7..9', [4], {}, true, Number.POSITIVE_INFINITY]) expect(read(odd)).toBeNaN();
    for (const zero of [0, '0']) expect(read(zero)).toBe(0);
  }
  expect(asNumber('max 4')).toBeUndefined();
  expect([undefined, null, ''].map(asDeadline)).toEqual([undefined, undefined, undefined]);
  expect(['fine anno', 20261231, ['x']].map(asDeadline)).toEqual(['fine anno', '20261231', '?']);
  expect(['2026-12-31', 'fine anno', '31/12/2026', ''].map(isDay)).toEqual([true, false, false, false]);
});

test.each([
  [
    ['a', 'b'],
    ['a', 'b'],
  ],
  [{ 0: 'a', 10: 'c', 2: 'b' }, ['a', 'b', 'c']],
  [null, []],
  ['', []],
  ['a', ['a']],
  [7, [7]],
])('the stored value %j is read as the list %j', (stored, list) => {
  expect(asList(stored)).toEqual(list);
});

test('changing a list keeps unreadable entries, even if it was stored as a map or a text', () => {
  type Named = { name: string };
  const read = (entry: unknown) => {
    const name = (entry as { name?: unknown } | null)?.name;
    return typeof name === 'string' ? { name } : undefined;
  };
  const change = (stored: unknown, by: (entries: Named[]) => Named[]) => {
    const { entries, storedAs } = changeable(stored, read);
    return storedAs(by(entries));
  };
  const [one, odd, two] = [{ name: 'one', more: 1 }, { name: 1664 }, { name: 'two' }];
  const added = { name: 'three' };
  const adding = (entries: Named[]) => [...entries, added];
  expect(change([one, odd, null, two], adding)).toEqual([one, odd, null, two, added]);
  expect(change({ 0: one, 1: two }, adding)).toEqual([one, two, added]);
  expect(change([one, odd, two], (entries) => entries.slice(1))).toEqual([two, odd]);
  expect(change(undefined, adding)).toEqual([added]);
  expect(change('one, two', adding)).toEqual(['one, two', added]);
  // If the entries do not change, the stored value stays as it was, even if it is a text instead of a list.
  expect(change('one, two', (entries) => [...entries])).toBe('one, two');
  const renamed = ([first, ...rest]: Named[]) => [{ ...first!, name: 'new' }, ...rest];
  expect(change([one, odd, two], renamed)).toEqual([{ name: 'new', more: 1 }, odd, two]);
});

afterEach(() => vi.unstubAllEnvs());

test('records are read from a list, from a map, and from a single record', () => {
  const record = { id: 'a', nome: 'Latte' };
  for (const stored of [[record, null, 'x'], { 0: record, 1: 7 }, record])
    expect(asRecords(stored), JSON.stringify(stored)).toEqual([record]);
  for (const stored of [undefined, null, {}, [], 'x']) expect(asRecords(stored)).toEqual([]);
});
