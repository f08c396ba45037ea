import { expect, test } from 'vitest';
import { ingredientsFor, mergeSheets, undeclared } from './recipe';
import type { AllergenSheet } from './sheet-record';

const sheet = (nome: string, rest: Partial<AllergenSheet> = {}): AllergenSheet => ({
  nome,
  categoria: 'Materia Prima',
  is_digital: true,
  ...rest,
});

test('a recipe has all that its ingredients have, whatever language they were written in', () => {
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

test('what has only a file is named, since its allergens are known to nobody', () => {
  expect(mergeSheets([sheet('Salsa', { is_digital: false }), sheet('Sale')]).unknown).toEqual(['Salsa']);
});

test('an allergen that an ingredient has got meanwhile is missing from the recipe', () => {
  const sheets = new Map([
    ['burro', sheet('Burro', { allergeni_list: ['🥛 Latte/Lattosio'] })],
    ['pesto', sheet('Pesto', { allergeni_list: ['🥛 Milk/Lactose', '🌰 Tree Nuts'] })],
  ]);
  const componenti_ricetta = [...sheets.keys(), 'gone'].map((id) => ({ id, nome: '', categoria: '' }));
  const dish = sheet('Gnocchi', { componenti_ricetta, allergeni_list: ['🥛 Latte/Lattosio'] });
  expect(undeclared(dish, sheets).map(({ id }) => id)).toEqual(['frutta_guscio']);
});

test('a dish is made of raw materials, a menu of anything', () => {
  const all = [
    sheet('Sale'),
    sheet('Pasta', { categoria: 'Singolo Piatto' }),
    sheet('?', { categoria: undefined }),
  ];
  expect(ingredientsFor('Singolo Piatto', all)).toEqual([all[0]]);
  expect(ingredientsFor('Menù Completo', all)).toEqual(all);
});
