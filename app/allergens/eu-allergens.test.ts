import { expect, test } from 'vitest';
import english from '../translation/en.json';
import italian from '../translation/it.json';
import {
  afterChange,
  allergenOf,
  allergensIn,
  EU_ALLERGENS,
  entriesAfter,
  entriesFrom,
  entryIn,
  storedAfter,
  tracesFor,
  UNREADABLE,
} from './eu-allergens';
import { processingAfter } from './processing';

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
  ['Noci', 'frutta_guscio'],
  ['Gamberi', 'crostacei'],
  ['Noce moscata', undefined],
  ['🍓 Fragole', undefined],
  ['', undefined],
])('"%s" means %s', (entry, id) => expect(allergenOf(entry)?.id).toBe(id));

test.each([
  // As stored, to an Italian reader, to an English one
  ['🌰 Tree Nuts', '🌰 Frutta a guscio', '🌰 Tree Nuts'],
  ['🥛 Latte, uova', '🥛 Latte/Lattosio, 🥚 Uova', '🥛 Milk/Lactose, 🥚 Eggs'],
  ['Latte e uova', 'Latte e uova', '🥚 Eggs, 🥛 Milk/Lactose (Latte e uova)'],
  ['🥛 Lait', '🥛 Latte/Lattosio (Lait)', '🥛 Milk/Lactose (Lait)'],
  [
    'Frutta a guscio (noci, mandorle)',
    'Frutta a guscio (noci, mandorle)',
    '🌰 Tree Nuts (Frutta a guscio (noci, mandorle))',
  ],
  ['🌱 Lupini', '🫘 Lupini', '🫘 Lupin'],
  ['Gamberi', '🦐 Crostacei (Gamberi)', '🦐 Crustaceans (Gamberi)'],
  ['🍓 Fragole, soy', '🍓 Fragole, 🌱 Soia', '🍓 Fragole, 🌱 Soy'],
])('everybody reads "%s" in the own language, and nothing of it is lost', (entry, italian, english) => {
  expect([entryIn('it', entry), entryIn('en', entry)]).toEqual([italian, english]);
});

test.each([
  // As typed, to an Italian reader, to an English one
  ['arachidi, noci', 'arachidi, noci', '🥜 Peanuts, 🌰 Tree Nuts (noci)'],
  ['Mustard, sesame', '🌭 Senape, 🧆 Sesamo', 'Mustard, sesame'],
  ['uova,latte <0,1%', 'uova,latte <0,1%', '🥚 Eggs, 🥛 Milk/Lactose (latte <0), 1%'],
  ['Tracce di: uova, polvere', 'Tracce di: uova, polvere', '🥚 Eggs (Tracce di: uova), polvere'],
])('whoever reads no word of "%s" learns what traces it means', (traces, italian, english) => {
  expect([tracesFor('it', traces), tracesFor('en', traces)]).toEqual([italian, english]);
});

test('allergens in another shape than a list of texts are not taken for none', () => {
  expect(entriesFrom({ 0: '🥛', 1: { id: 7, nome: 'Uova' } })).toEqual(['🥛 Latte/Lattosio', '7 Uova']);
  expect(entriesFrom('Latte, uova')).toEqual(['Latte, uova']);
  const label = `${'Contiene farina di grano tenero e suoi derivati, '.repeat(6)}arachidi`;
  for (const stored of [label, [label], [{ nome: label }]])
    expect([...allergensIn(entriesFrom(stored))]).toEqual(['glutine', 'arachidi']);
  expect(entriesFrom({ glutine: true, uova: false, frutta_guscio: true })).toEqual([
    'Glutine/Cereali',
    'Frutta a guscio',
  ]);
  expect(entriesFrom([true])).toEqual([UNREADABLE]);
  expect([null, '', []].map(entriesFrom)).toEqual([[], [], []]);
});

test('a sheet that is saved again keeps what says more than a box', () => {
  const entries = ['🥛 Milk, eggs', '🍓 Fragole', 'Frutta a guscio (noci)', 'Soy'];
  const after = (...ticked: string[]) => entriesAfter(entries, ticked, ({ name }) => name);
  expect(after('latte', 'frutta_guscio')).toEqual(['Latte/Lattosio', '🍓 Fragole', 'Frutta a guscio (noci)']);
  expect(after('soia', 'pesce')).toEqual(['Pesce', 'Soia', '🍓 Fragole']);
});

test('a sheet to which an allergen is added keeps the others, and what nobody can read', () => {
  const adding = (stored: unknown) => {
    const before = entriesFrom(stored);
    const ticked = [...allergensIn(before), 'uova'];
    return storedAfter(
      stored,
      before,
      entriesAfter(before, ticked, ({ name }) => name),
    );
  };
  expect(adding({ glutine: true, latte: true })).toEqual(['Glutine/Cereali', 'Uova', 'Latte/Lattosio']);
  expect(adding([{ codice: [7] }, '🥛 Latte'])).toEqual([{ codice: [7] }, 'Uova', 'Latte/Lattosio']);
  expect(processingAfter(['Affumicato a freddo', 'Prodotto decongelato'], [])).toEqual([
    'Affumicato a freddo',
  ]);
});

test('the same allergen in two languages is one', () => {
  expect([...allergensIn(['🥛 Milk/Lactose', '🥛 Latte/Lattosio', '🥚 Eggs'])]).toEqual(['latte', 'uova']);
});

test.each([
  // Opened with, saved with, stored by a colleague meanwhile, stored then
  ['🥛 Latte', '🥛 Latte,🥚 Uova', '🥛 Milk,🐟 Fish', '🥛 Milk,🐟 Fish,🥚 Uova'],
  ['🥛 Latte,🥚 Uova', '🥚 Uova', '🥛 Latte,🥚 Uova,🐟 Pesce', '🥚 Uova,🐟 Pesce'],
  ['🥛 Latte,🥚 Uova', '🥚 Eggs', '🥛 Latte,🥚 Uova', '🥚 Eggs'],
  ['🥛 Latte,🐟 Pesce', '🐟 Pesce', 'Latte e uova,🐟 Pesce', '🥚 Uova,🐟 Pesce'],
])(
  'two people change the allergens of a sheet: from "%s" to "%s" beside "%s"',
  (before, now, stored, then) => {
    const list = (entries: string) => entries.split(',');
    expect(afterChange(list(stored), list(before), list(now))).toEqual(list(then));
  },
);
