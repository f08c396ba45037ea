import { expect, test } from 'vitest';
import english from '../translation/en.json';
import italian from '../translation/it.json';
import { afterChange, allergenOf, allergensIn, EU_ALLERGENS } from './eu-allergens';

test('an allergen is recognised in whatever language its sheet was saved', () => {
  for (const { id, icon, name } of EU_ALLERGENS)
    for (const table of [italian, english]) {
      const shown = table[`js_alg_${id}`];
      expect(allergenOf(`${icon} ${shown}`)?.id).toBe(id);
      expect(allergenOf(shown)?.id, shown).toBe(id);
      if (table === italian) expect(shown).toBe(name);
    }
});

test.each([
  ['🥛 Lait', 'latte'],
  [' 🫘Lupins', 'lupini'],
  // Pictograms of other screens, or none: the name decides.
  ['🦞 Crostacei', 'crostacei'],
  ['🥬 Sedano', 'sedano'],
  ['LATTE', 'latte'],
  ['frutta a guscio (noci)', 'frutta_guscio'],
  ['🍓 Fragole', undefined],
  ['', undefined],
])('"%s" means %s', (entry, id) => expect(allergenOf(entry)?.id).toBe(id));

test('the same allergen in two languages is one', () => {
  expect([...allergensIn(['🥛 Milk/Lactose', '🥛 Latte/Lattosio', '🥚 Eggs'])]).toEqual(['latte', 'uova']);
});

test.each([
  // Opened with, saved with, stored by a colleague meanwhile, stored then
  ['🥛 Latte', '🥛 Latte,🥚 Uova', '🥛 Milk,🐟 Fish', '🥛 Milk,🐟 Fish,🥚 Uova'],
  ['🥛 Latte,🥚 Uova', '🥚 Uova', '🥛 Latte,🥚 Uova,🐟 Pesce', '🥚 Uova,🐟 Pesce'],
  ['🥛 Latte,🥚 Uova', '🥚 Eggs', '🥛 Latte,🥚 Uova', '🥚 Eggs'],
])(
  'two people change the allergens of a sheet: from "%s" to "%s" beside "%s"',
  (before, now, stored, then) => {
    const list = (entries: string) => entries.split(',');
    expect(afterChange(list(stored), list(before), list(now))).toEqual(list(then));
  },
);
