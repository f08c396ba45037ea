import { expect, test } from 'vitest';
import { ALL, isWanted, type Wanted } from './dangers';
import type { LinkedSheet } from './linked-sheet-record';
import type { AllergenSheet } from './sheet-record';
import { type StoreSheet, standingOf } from './store-sheets';

const sheet = (rest: Partial<LinkedSheet> = {}): LinkedSheet => ({
  nome: 'Torta',
  is_digital: true,
  ...rest,
});

test.each<[string, LinkedSheet, AllergenSheet | undefined]>([
  ['gone', sheet({ aggiunto_il: 20 }), undefined],
  ['withdrawn', sheet({ aggiunto_il: 20 }), sheet({ deleted: true, timestamp_modifica: 30 })],
  ['outdated', sheet({ aggiunto_il: 20 }), sheet({ timestamp_modifica: 21 })],
  ['current', sheet({ aggiunto_il: 20 }), sheet({ timestamp_modifica: 20 })],
  ['current', sheet(), sheet({ timestamp_modifica: 30 })],
  ['current', sheet({ aggiunto_il: 20 }), sheet()],
  // A clock is fast, the store's or that of who saved the sheet before: the store still hears of the change.
  ['outdated', sheet({ aggiunto_il: 99, timestamp_modifica: 10 }), sheet({ timestamp_modifica: 30 })],
  ['outdated', sheet({ aggiunto_il: 99, timestamp_modifica: 50 }), sheet({ timestamp_modifica: 30 })],
])('a copy is %s', (standing, copy, original) => expect(standingOf(copy, original, true)).toBe(standing));

test('a sheet that a device remembers from before is no news for a copy that was renewed since', () => {
  const copy = sheet({ aggiunto_il: 31, timestamp_modifica: 30 });
  const standings = [20, 30, 40].map((saved) =>
    standingOf(copy, sheet({ timestamp_modifica: saved }), false),
  );
  expect(standings).toEqual(['current', 'current', 'outdated']);
});

const everything: Wanted = { words: '', dangers: [], category: ALL };

test.each<[boolean, Partial<StoreSheet>, Partial<Wanted>]>([
  [true, {}, {}],
  [true, { categoria: 'Materia Prima' }, { words: ' PRIMA ' }],
  [false, { categoria: 'Materia Prima' }, { words: 'menù' }],
  [false, {}, { category: 'Singolo Piatto' }],
  [true, { allergeni_list: ['🌾 Glutine/Cereali'] }, { dangers: ['latte', 'glutine'] }],
  [false, { allergeni_list: ['🌾 Glutine/Cereali'] }, { dangers: ['latte'] }],
  [false, { allergeni_list: [] }, { dangers: ['latte'] }],
  // Head office has added it, and nobody here has read the sheet since
  [true, { allergeni_list: [], alsoHolds: ['🥛 Milk/Lactose'] }, { dangers: ['latte'] }],
  // Saved by somebody who works in English
  [true, { allergeni_list: ['🌰 Tree Nuts'] }, { dangers: ['guscio'] }],
  [true, { allergeni_list: ['🫘 Lupin'] }, { dangers: ['lupini'] }],
  [true, { allergeni_list: ['🌾 Gluten, 🥛 Milk'] }, { dangers: ['latte'] }],
  // Written by hand, one kind of many
  [true, { allergeni_list: ['Noci'] }, { dangers: ['guscio'] }],
  [true, { allergeni_list: ['Gamberi'] }, { dangers: ['crostacei'] }],
])('%s: %o is found by %o', (found, fields, wanted) =>
  expect(isWanted(sheet(fields), { ...everything, ...wanted })).toBe(found),
);
