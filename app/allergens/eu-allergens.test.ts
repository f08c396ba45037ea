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

test('each of the 14 allergens is recognised by its Italian and its English name', () => {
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
  // If the icon is unknown or missing, the words tell which allergen it is.
  ['🦞 Crostacei', 'crostacei'],
  ['🥬 Sedano', 'sedano'],
  ['LATTE', 'latte'],
  ['frutta a guscio (noci)', 'frutta_guscio'],
  ['Noci', 'frutta_guscio'],
  ['Gamberi', 'crostacei'],
  ['Noce moscata', undefined],
  ['🍓 Fragole', undefined],
  ['', undefined],
])('entry "%s" is recognised as %s', (entry, id) => expect(allergenOf(entry)?.id).toBe(id));

test.each([
  // In each row: the stored entry, its text in Italian, and its text in English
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
])('entry "%s" is translated without losing any words', (entry, italian, english) => {
  expect([entryIn('it', entry), entryIn('en', entry)]).toEqual([italian, english]);
});

test.each([
  // Columns: the typed text, how it is shown in Italian, and how it is shown in English
  ['arachidi, noci', 'arachidi, noci', '🥜 Peanuts, 🌰 Tree Nuts (noci)'],
  ['Mustard, sesame', '🌭 Senape, 🧆 Sesamo', 'Mustard, sesame'],
  ['uova,latte <0,1%', 'uova,latte <0,1%', '🥚 Eggs, 🥛 Milk/Lactose (latte <0), 1%'],
  ['Tracce di: uova, polvere', 'Tracce di: uova, polvere', '🥚 Eggs (Tracce di: uova), polvere'],
])('traces "%s" are only translated if needed', (traces, italian, english) => {
  expect([tracesFor('it', traces), tracesFor('en', traces)]).toEqual([italian, english]);
});

test('allergens stored in an unexpected format are read, or marked as unreadable', () => {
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

test('an entry such as "nuts (walnuts)" keeps its details if its allergen stays ticked', () => {
  const entries = ['🥛 Milk, eggs', '🍓 Fragole', 'Frutta a guscio (noci)', 'Soy'];
  const after = (...ticked: string[]) => entriesAfter(entries, ticked, ({ name }) => name);
  expect(after('latte', 'frutta_guscio')).toEqual(['Latte/Lattosio', '🍓 Fragole', 'Frutta a guscio (noci)']);
  expect(after('soia', 'pesce')).toEqual(['Pesce', 'Soia', '🍓 Fragole']);
});

test('editing an allergen sheet keeps the stored entries that have no checkbox in the form', () => {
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

test('an allergen counts once if it is listed both in Italian and in English', () => {
  expect([...allergensIn(['🥛 Milk/Lactose', '🥛 Latte/Lattosio', '🥚 Eggs'])]).toEqual(['latte', 'uova']);
});

test.each([
  // Columns: the entries before the user's edit, those after it, those that a colleague has saved meanwhile, the result
  ['🥛 Latte', '🥛 Latte,🥚 Uova', '🥛 Milk,🐟 Fish', '🥛 Milk,🐟 Fish,🥚 Uova'],
  ['🥛 Latte,🥚 Uova', '🥚 Uova', '🥛 Latte,🥚 Uova,🐟 Pesce', '🥚 Uova,🐟 Pesce'],
  ['🥛 Latte,🥚 Uova', '🥚 Eggs', '🥛 Latte,🥚 Uova', '🥚 Eggs'],
  ['🥛 Latte,🐟 Pesce', '🐟 Pesce', 'Latte e uova,🐟 Pesce', '🥚 Uova,🐟 Pesce'],
])('changing "%s" to "%s" after a colleague saved "%s" gives "%s"', (before, now, stored, then) => {
  const list = (entries: string) => entries.split(',');
  expect(afterChange(list(stored), list(before), list(now))).toEqual(list(then));
});
