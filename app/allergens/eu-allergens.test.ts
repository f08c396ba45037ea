import { expect, test } from 'vitest';
import english from '../translation/en.json';
import italian from '../translation/it.json';
import { allergenOf, allergensIn, EU_ALLERGENS } from './eu-allergens';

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
