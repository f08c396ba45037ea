import { expect, test } from 'vitest';
import { ALL, isWanted, type Wanted } from './dangers';
import type { LinkedSheet } from './linked-sheet-record';
import type { AllergenSheet } from './sheet-record';
import { standingOf } from './store-sheets';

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
  // The store's clock is fast: it still hears of the change.
  ['outdated', sheet({ aggiunto_il: 99, timestamp_modifica: 10 }), sheet({ timestamp_modifica: 30 })],
])('a copy is %s', (standing, copy, original) => expect(standingOf(copy, original)).toBe(standing));

const everything: Wanted = { words: '', dangers: [], category: ALL };

test.each<[boolean, Partial<AllergenSheet>, Partial<Wanted>]>([
  [true, {}, {}],
  [true, { categoria: 'Materia Prima' }, { words: ' PRIMA ' }],
  [false, { categoria: 'Materia Prima' }, { words: 'menù' }],
  [false, {}, { category: 'Singolo Piatto' }],
  [true, { allergeni_list: ['🌾 Glutine/Cereali'] }, { dangers: ['latte', 'glutine'] }],
  [false, { allergeni_list: ['🌾 Glutine/Cereali'] }, { dangers: ['latte'] }],
  [false, { allergeni_list: [] }, { dangers: ['latte'] }],
  // Saved by somebody who works in English
  [true, { allergeni_list: ['🌰 Tree Nuts'] }, { dangers: ['guscio'] }],
  [true, { allergeni_list: ['🫘 Lupin'] }, { dangers: ['lupini'] }],
])('%s: %o is found by %o', (found, fields, wanted) =>
  expect(isWanted(sheet(fields), { ...everything, ...wanted })).toBe(found),
);
