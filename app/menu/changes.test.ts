import { expect, test } from 'vitest';
import { type Category, menuFrom } from '../ordering/menu';
import type { Extra } from '../ordering/order';
import {
  categoryAt,
  dishAt,
  GoneMeanwhile,
  mergedExtras,
  placeOf,
  rejectDuplicateFormulas,
  withCategory,
  withDish,
  withNewDish,
  withoutCategory,
  withoutDish,
} from './changes';

const menu = (...categories: [string, ...string[]][]) =>
  menuFrom(
    categories.map(([nome, ...dishes]) => ({
      nome,
      prodotti: dishes.map((id_catalogo) => ({ id_catalogo, prezzo: 1, scorta_limite: 3 })),
    })),
  );
const said = (categories: Category[]) =>
  categories
    .map(({ nome, prodotti }) => `${nome}: ${prodotti.map((dish) => dish.id_catalogo + dish.prezzo)}`)
    .join(' | ');

const seen = menu(['Primi', 'pasta', 'riso'], ['Menu'], ['Menu', 'riso', 'pesce']);
const riceBelow = dishAt(seen, 2, 0)!;
const priced = (categories: Category[]) => withDish(categories, riceBelow, () => ({ prezzo: 9 }));

test('changing or removing a dish works even if a colleague has moved it in the menu', () => {
  const moved = menu(['Menu'], ['Vini'], ['Menu', 'pesce', 'riso'], ['Primi', 'riso']);
  expect(said(priced(moved))).toBe('Menu:  | Vini:  | Menu: pesce1,riso9 | Primi: riso1');
  expect(said(withoutDish(moved, riceBelow))).toBe('Menu:  | Vini:  | Menu: pesce1 | Primi: riso1');
  expect(said(withoutCategory(moved, riceBelow.category))).toBe('Menu:  | Vini:  | Primi: riso1');
  expect(priced(moved)[2]!.prodotti[1]).toMatchObject({ scorta_limite: 3 });
  const again = withNewDish(moved, riceBelow.category, { id_catalogo: 'riso', nome: 'Riso', prezzo: 5 });
  expect(said(again)).toBe(said(moved));
});

test('if an older menu has the same dish under two names, only the chosen one is changed', () => {
  const twice = menuFrom([
    { nome: 'Primi', prodotti: ['Pasta', 'Pasta e fagioli'].map((nome) => ({ id_catalogo: 'pasta', nome })) },
  ]);
  const pressed = dishAt(twice, 0, 1)!;
  const prices = withDish(twice, pressed, () => ({ prezzo: 9 }))[0]!.prodotti.map(({ prezzo }) => prezzo);
  expect(prices).toEqual([0, 9]);
  expect(withoutDish(twice, pressed)[0]!.prodotti).toEqual([twice[0]!.prodotti[0]]);
});

test('a second formula of the same name is refused, but duplicates already in the menu may stay', () => {
  const formulas = (...names: string[]) => menuFrom(names.map((nome) => ({ nome, is_ayce: true })));
  const [lunch, twins] = [formulas('Sushi'), formulas('Sushi', 'Sushi')];
  expect(() => rejectDuplicateFormulas(lunch, twins)).toThrow('Sushi');
  expect(rejectDuplicateFormulas(twins, [...twins, ...menu(['Vini'])])).toHaveLength(3);
  expect(rejectDuplicateFormulas(lunch, [...lunch, ...menu(['Sushi'])])).toHaveLength(2);
});

test('changing a dish or category that a colleague has removed fails', () => {
  for (const left of [menu(['Primi', 'riso'], ['Menu', 'riso']), menu(['Menu'], ['Menu', 'pesce']), []])
    expect(() => priced(left)).toThrow(GoneMeanwhile);
  const second = categoryAt(seen, 2)!;
  expect(() => withCategory(menu(['Menu']), second, () => ({ nome: 'Altro' }))).toThrow(GoneMeanwhile);
});

test.each<[string, Category[], number, Category[], number]>([
  ['the first of two with its name was removed', seen, 2, menu(['Menu', 'riso', 'pesce']), 0],
  ['it was removed, and not its namesake', seen, 1, menu(['Menu', 'riso', 'pesce']), -1],
  ['it was renamed', seen, 0, menu(['Menu'], ['Paste', 'pasta', 'riso'], ['Menu']), 1],
  [
    'only one with the same dishes is left',
    menu(['Pranzo', 'riso'], ['Cena', 'riso']),
    0,
    menu(['Cena', 'riso']),
    -1,
  ],
  ['only a new empty one is left', menu(['Primi']), 0, menu(['Vini']), -1],
  ['it was one of two identical ones', menu(['Primi'], ['Primi']), 0, menu(['Primi']), -1],
])('the pressed category is now at position $4 if %s', (_, before, position, now, place) => {
  expect(placeOf(now, categoryAt(before, position)!)).toBe(place);
});

test('if two managers edit the extras at once, both changes are kept', () => {
  const extras = (text: string): Extra[] =>
    text.split(' ').map(([id, price]) => ({ id_catalogo: id!, nome: id!, prezzo: Number(price) }));
  const merged = mergedExtras(extras('a1 b1 d1 f3'), extras('a1 b1 c1 f1'), extras('a2 c1 e1 f1'));
  expect(merged.map(({ nome, prezzo }) => nome + prezzo)).toEqual(['a2', 'd1', 'f3', 'e1']);
});
