import { expect, test } from 'vitest';
import type { LinkedSheet } from './linked-sheet-record';
import { ALL, matchesFilters, type SheetFilters } from './sheet-filters';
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
  // The device's clock was fast when the store copied the sheet, so the copy seems newer than the group's sheet. It
  // still counts as outdated.
  ['outdated', sheet({ aggiunto_il: 99, timestamp_modifica: 10 }), sheet({ timestamp_modifica: 30 })],
  ['outdated', sheet({ aggiunto_il: 99, timestamp_modifica: 50 }), sheet({ timestamp_modifica: 30 })],
])("a store's copy of a sheet is %s: %j, the group's sheet: %j", (standing, copy, original) =>
  expect(standingOf(copy, original, true)).toBe(standing),
);

test("a store's copy of an allergen sheet is outdated only if the group's cached one is newer", () => {
  const copy = sheet({ aggiunto_il: 31, timestamp_modifica: 30 });
  const standings = [20, 30, 40].map((saved) =>
    standingOf(copy, sheet({ timestamp_modifica: saved }), false),
  );
  expect(standings).toEqual(['current', 'current', 'outdated']);
});

const everything: SheetFilters = { words: '', dangers: [], category: ALL };

test.each<[boolean, Partial<StoreSheet>, Partial<SheetFilters>]>([
  [true, {}, {}],
  [true, { categoria: 'Materia Prima' }, { words: ' PRIMA ' }],
  [false, { categoria: 'Materia Prima' }, { words: 'menù' }],
  [false, {}, { category: 'Singolo Piatto' }],
  [true, { allergeni_list: ['🌾 Glutine/Cereali'] }, { dangers: ['latte', 'glutine'] }],
  [false, { allergeni_list: ['🌾 Glutine/Cereali'] }, { dangers: ['latte'] }],
  [false, { allergeni_list: [] }, { dangers: ['latte'] }],
  // The head office has added the allergen after the copy was made
  [true, { allergeni_list: [], alsoHolds: ['🥛 Milk/Lactose'] }, { dangers: ['latte'] }],
  // The sheet was saved in English
  [true, { allergeni_list: ['🌰 Tree Nuts'] }, { dangers: ['guscio'] }],
  [true, { allergeni_list: ['🫘 Lupin'] }, { dangers: ['lupini'] }],
  [true, { allergeni_list: ['🌾 Gluten, 🥛 Milk'] }, { dangers: ['latte'] }],
  // Allergens that a user has typed are found, too: "Noci" (walnuts) are nuts, "Gamberi" (shrimps) are crustaceans
  [true, { allergeni_list: ['Noci'] }, { dangers: ['guscio'] }],
  [true, { allergeni_list: ['Gamberi'] }, { dangers: ['crostacei'] }],
])('%s: sheet %o matches filters %o', (found, fields, wanted) =>
  expect(matchesFilters(sheet(fields), { ...everything, ...wanted })).toBe(found),
);
