import { expect, test } from 'vitest';
import { entriesOf, entryOf, excludedOf } from './allergens';

test('allergens are recognised in the texts and in the ticked boxes of an allergen sheet', () => {
  const cases: [sheet: Record<string, unknown>, ingredients: string, allergens: string, traces: string][] = [
    [
      { ingredienti: 'Farina, acqua, sale, uova, mascarpone' },
      'Farina,Acqua,Sale,Uova,Mascarpone',
      'Latte,Uova',
      '',
    ],
    [{ ingredienti: 'Pasta (uova), pomodoro' }, 'Pasta,Pomodoro', 'Uova', ''],
    [{ ingredienti: 'Granaglie, burrata' }, 'Granaglie,Burrata', 'Latte', ''],
    [
      { ingredienti: 'Farina', allergeni_list: ['🌾 Gluten/Cereals'], tracce: 'glutine, soia' },
      'Farina',
      'Glutine',
      'Soia',
    ],
    [{ ingredienti: 'Nocciola, gambero' }, 'Nocciola,Gambero', 'Crostacei,Frutta a guscio', ''],
    [{ ingredienti: 'Noce moscata' }, 'Noce moscata', '', ''],
    [
      { ingredienti: 'Noce di vitello, cozze mezzo guscio' },
      'Noce di vitello,Cozze mezzo guscio',
      'Molluschi',
      '',
    ],
    [{ ingredienti: 'Maialino da latte' }, 'Maialino da latte', '', ''],
    [{ componenti_ricetta: [{ nome: 'Mozzarella vegana' }] }, 'Mozzarella vegana', 'Latte', ''],
    [
      { ingredienti: 'Caglio da latte, frutta in guscio' },
      'Caglio da latte,Frutta in guscio',
      'Latte,Frutta a guscio',
      '',
    ],
    [{ componenti_ricetta: [{ nome: 'Penne senza glutine' }] }, 'Penne senza glutine', '', ''],
    [{ ingredienti: 'Bovino, cipolla dorata' }, 'Bovino,Cipolla dorata', '', ''],
    [{ ingredienti: 'Olive denocciolate, granatina' }, 'Olive denocciolate,Granatina', '', ''],
    [{ ingredienti: 'Salmone scozzese' }, 'Salmone scozzese', 'Pesce', ''],
    [{ ingredienti: 'Penne anche senza glutine' }, 'Penne anche senza glutine', 'Glutine', ''],
    [{ ingredienti: 'Pane con o senza glutine' }, 'Pane con o senza glutine', 'Glutine', ''],
    [{ ingredienti: 'Pizza (senza glutine su richiesta)' }, 'Pizza', 'Glutine', ''],
    [{ ingredienti: 'Pizza (opzione senza glutine)' }, 'Pizza', 'Glutine', ''],
    [{ ingredienti: 'Pizza (può essere senza glutine)' }, 'Pizza', 'Glutine', ''],
    [{ ingredienti: 'Pizza (gluten-free options)' }, 'Pizza', 'Glutine', ''],
    [{ ingredienti: 'Pane senza latte e senza glutine' }, 'Pane senza latte e senza glutine', 'Latte', ''],
    [{ allergeni_list: ['Noci', 'Gamberi', '🥚 Uovo'] }, '', 'Uova,Crostacei,Frutta a guscio', ''],
    [{ tracce: 'Può contenere tracce di: senape, lupini' }, '', '', 'Senape,Lupini'],
    [{ tracce: 'May contain traces of: mustard, lupin' }, '', '', 'Senape,Lupini'],
    [{ tracce: 'Nuts, milk, latticini' }, '', '', 'Frutta a guscio,Latte'],
    [{ tracce: '🌰🥜' }, '', '', 'Arachidi,Frutta a guscio'],
    [{ ingredienti: 'Flour, eggs, eggplant' }, 'Flour,Eggs,Eggplant', 'Uova', ''],
    [
      { componenti_ricetta: [{ nome: ' Uova ' }, null, { nome: 'Grana' }, {}], ingredienti: 'Soia' },
      'Uova,Grana',
      'Uova,Latte,Soia',
      '',
    ],
    [
      { ingredienti: ['Farina', 'Burro'], tracce: ['soia', 'noci'] },
      'Farina,Burro',
      'Latte',
      'Soia,Frutta a guscio',
    ],
    [{ tracce: { soia: true, uova: false } }, '', '', 'Soia'],
    [{ ingredienti: 5, componenti_ricetta: 'x', tracce: [] }, '', '', ''],
  ];
  for (const [sheet, ...expected] of cases) {
    const { ingredienti, allergeni, tracce } = entryOf(sheet);
    expect([ingredienti, allergeni, tracce].map(String), JSON.stringify(sheet)).toEqual(expected);
  }
});

test('a dish has the allergens of its ingredients, and a menu those of its dishes', () => {
  const madeOf = (id: string) => ({ componenti_ricetta: [{ id, nome: id }, null] });
  const entries = entriesOf(
    new Map<string, Record<string, unknown>>([
      ['Salsa bianca', { allergeni_list: ['🥛 Latte/Lattosio'], tracce: 'soia, latte' }],
      ['Lasagne', { ...madeOf('Salsa bianca'), allergeni_list: ['🌾 Glutine/Cereali'] }],
      ['Festa', madeOf('Lasagne')],
      ['Sale', {}],
    ]),
  );
  const told = [...entries.values()].map((entry) =>
    [entry.ingredienti, entry.allergeni, entry.tracce].map(String),
  );
  expect(told).toEqual([
    ['', 'Latte', 'Soia'],
    ['Salsa bianca', 'Glutine,Latte', 'Soia'],
    ['Lasagne', 'Glutine,Latte', 'Soia'],
    ['', '', ''],
  ]);
});

test('excluding an allergen also excludes dishes with traces of it', () => {
  const bread = entryOf({ ingredienti: 'Frumento', tracce: 'sesamo' });
  expect(excludedOf(bread, new Set(['Sesamo']))).toEqual(['Sesamo']);
  expect(excludedOf(bread, new Set(['Latte']))).toEqual([]);
});

test("a dish's allergens are unknown if any sheet for it is missing, only a file, or misspelt", () => {
  const written = { is_digital: true };
  const madeOf = (id: string) => ({ ...written, componenti_ricetta: [{ id, nome: id }] });
  const entries = entriesOf(
    new Map<string, Record<string, unknown>>([
      ['Acqua', written],
      ['Pesto', { is_digital: false, file_url: 'https://example.com/pesto.pdf' }],
      ['Trofie', madeOf('Pesto')],
      ['Menu della festa', madeOf('Trofie')],
      ['Tè', madeOf('Acqua')],
      ['Pane', { ...written, allergeni_list: [7, true] }],
      ['Torta', { ...written, allergeni_list: ['Noci'] }],
      ['Macedonia', { ...written, allergeni_list: ['Noci', 'Kiwi'] }],
      // "aracidi" is misspelt, and may be an allergen of the guest: "arachidi" are peanuts.
      ['Satay', { ...written, tracce: 'Può contenere tracce di: latte, aracidi' }],
      ['Rendang', { ...written, tracce: 'Può contenere tracce di latte e aracidi' }],
      ['Ramen', { ...written, allergeni_list: ['Cereali e loro derivati, soia e prodotti a base di soia'] }],
      ['Bibita', { ...written, tracce: 'Può contenere tracce di: nessuna' }],
      ['Tè', { ...written, tracce: 'Nessun allergene evidenziato' }],
      ['Curry', madeOf('gone')],
      ['Insalata', { ...written, componenti_ricetta: [{ id: '', nome: 'Basilico' }] }],
    ]),
  );
  const undeclared = [...entries].filter(([, { isUndeclared }]) => isUndeclared).map(([name]) => name);
  expect(undeclared).toEqual([
    'Pesto',
    'Trofie',
    'Menu della festa',
    'Pane',
    'Macedonia',
    'Satay',
    'Rendang',
    'Curry',
  ]);
});
