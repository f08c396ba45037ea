import { expect, test } from 'vitest';
import { ingredientsFor, mergeSheets, undeclared } from './recipe';
import type { AllergenSheet } from './sheet-record';

const sheet = (nome: string, rest: Partial<AllergenSheet> = {}): AllergenSheet => ({
  nome,
  categoria: 'Materia Prima',
  is_digital: true,
  ...rest,
});

test('a merged recipe has the allergens, traces and processing notes of all ingredients', () => {
  const merged = mergeSheets([
    sheet('Farina', { ingredienti: 'Grano\nMalto', allergeni_list: ['🌾 Gluten/Cereals'] }),
    sheet('Burro', {
      allergeni_list: ['🥛 Latte/Lattosio'],
      tracce: 'Può contenere tracce di: senape, lupini',
      stati_lavorazione: ['Prodotto decongelato'],
    }),
    sheet('Panna', {
      allergeni_list: ['🥛 Milk/Lactose'],
      tracce: 'Senape, tracce di soia,, senape',
      stati_lavorazione: ['Prodotto decongelato'],
    }),
  ]);
  expect(merged).toEqual({
    ingredienti: 'Grano, Malto, Burro, Panna',
    allergens: new Set(['glutine', 'latte']),
    tracce: 'senape, lupini, Senape, soia',
    stati: ['Prodotto decongelato'],
    unknown: [],
  });
});

test("if an ingredient's sheet is only a file, its allergens are reported as unknown", () => {
  expect(mergeSheets([sheet('Salsa', { is_digital: false }), sheet('Sale')]).unknown).toEqual(['Salsa']);
});

test("an ingredient's undeclared allergen is reported for the dish and for its menu", () => {
  const madeOf = (...ids: string[]) => ids.map((id) => ({ id, nome: '', categoria: '' }));
  const milk = ['🥛 Latte/Lattosio'];
  const gnocchi = sheet('Gnocchi', {
    componenti_ricetta: madeOf('burro', 'pesto', 'salsa', 'gone'),
    allergeni_list: milk,
    tracce: 'Soy',
  });
  const menu = sheet('Menù', { componenti_ricetta: madeOf('gnocchi', 'menu'), allergeni_list: milk });
  const sheets = new Map([
    ['burro', sheet('Burro', { allergeni_list: milk, tracce: 'latte, soia' })],
    [
      'pesto',
      sheet('Pesto', { allergeni_list: ['🥛 Milk/Lactose', '🌰 Tree Nuts'], tracce: 'noci, arachidi' }),
    ],
    ['salsa', sheet('Salsa', { is_digital: false })],
    ['gnocchi', gnocchi],
    ['menu', menu],
  ]);
  const missingFrom = (recipe: AllergenSheet) => {
    const { allergens, traces, files } = undeclared(recipe, sheets);
    return [allergens.map(({ id }) => id), traces, files].map(String);
  };
  expect(missingFrom(gnocchi)).toEqual(['frutta_guscio', 'arachidi', 'Salsa']);
  expect(missingFrom(menu)).toEqual(['frutta_guscio', 'Soy,soia,arachidi', 'Salsa']);
});

test.each([
  ['Farina, BURRO', 'latte'],
  ['Pasta (grano, uova)\nNoci', 'glutine,uova,frutta_guscio'],
  ['Pomodoro, fiordilatte', 'latte'],
  ['Guanciale, tuorli, pepe', 'uova'],
  ['Cipolla dorata, melograno, noce moscata', ''],
  ['Noce di vitello, maialino da latte, noci di burro', 'latte'],
  ['Noci di capesante, cozze mezzo guscio', 'molluschi'],
  ['Mozzarella vegana, maionese vegana, panna di soia', 'latte,soia,uova'],
  ['Pasta senza glutine/normale', 'glutine'],
  ['Gamberini, burrata, provola, sgombro, farina', 'crostacei'],
  ['Farina (senza glutine), latte di cocco, burro d’arachidi', 'arachidi'],
  ['Gluten-free flour, coconut milk, peanut butter, eggs', 'arachidi,uova'],
])('the ingredients "%s" imply their allergens', (ingredienti, held) => {
  const [written, sauce] = [sheet('Salsa', { ingredienti }), { id: '1', nome: 'Salsa', categoria: '' }];
  const dish = sheet('Lasagne', { componenti_ricetta: [sauce] });
  const sheets = new Map([['1', written]]);
  const found = [written, dish].map((one) => undeclared(one, sheets).allergens.map(({ id }) => id));
  expect([...found, [...mergeSheets([written]).allergens]].map((ids) => ids.toSorted().join())).toEqual(
    Array(3).fill(held.split(',').toSorted().join()),
  );
});

test('an ingredient is reported as unclear if its sheet is missing or has misspelt allergens', () => {
  const part = (id: string, nome: string) => ({ id, nome, categoria: '' });
  const salsa = sheet('Salsa', { allergeni_list: ['Latte, aracidi'], tracce: 'latte e sesmo' });
  const componenti_ricetta = [part('gone', 'Curry'), part('salsa', 'Salsa'), part('', 'Basilico')];
  const sheets = new Map([['salsa', salsa]]);
  const { allergens, traces, unclear } = undeclared(sheet('Pollo', { componenti_ricetta }), sheets);
  expect([allergens.map(({ id }) => id), traces, unclear]).toEqual([
    ['latte'],
    ['latte e sesmo'],
    ['Curry', 'Salsa'],
  ]);
  expect(mergeSheets([salsa]).unknown).toEqual(['Salsa']);
});

test('a dish can contain only raw materials, but a menu can also contain dishes', () => {
  const all = [
    sheet('Sale'),
    sheet('Pasta', { categoria: 'Singolo Piatto' }),
    sheet('?', { categoria: undefined }),
  ];
  expect(ingredientsFor('Singolo Piatto', all)).toEqual([all[0]]);
  expect(ingredientsFor('Menù Completo', all)).toEqual(all);
});
