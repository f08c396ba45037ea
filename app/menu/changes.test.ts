import { expect, test } from 'vitest';
import { type Category, menuFrom } from '../ordering/menu';
import type { Extra } from '../ordering/order';
import {
  categoryAt,
  dishAt,
  GoneMeanwhile,
  mergedExtras,
  placeOf,
  withCategory,
  withDish,
  withNewDish,
  withoutCategory,
  withoutDish,
  withoutTwins,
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

test('A change finds its dish wherever it stands by now', () => {
  const moved = menu(['Menu'], ['Vini'], ['Menu', 'pesce', 'riso'], ['Primi', 'riso']);
  expect(said(priced(moved))).toBe('Menu:  | Vini:  | Menu: pesce1,riso9 | Primi: riso1');
  expect(said(withoutDish(moved, riceBelow))).toBe('Menu:  | Vini:  | Menu: pesce1 | Primi: riso1');
  expect(said(withoutCategory(moved, riceBelow.category))).toBe('Menu:  | Vini:  | Primi: riso1');
  expect(priced(moved)[2]!.prodotti[1]).toMatchObject({ scorta_limite: 3 });
  const again = withNewDish(moved, riceBelow.category, { id_catalogo: 'riso', nome: 'Riso', prezzo: 5 });
  expect(said(again)).toBe(said(moved));
});

test('Of a sheet that an older menu has twice, the pressed dish is changed', () => {
  const twice = menuFrom([
    { nome: 'Primi', prodotti: ['Pasta', 'Pasta e fagioli'].map((nome) => ({ id_catalogo: 'pasta', nome })) },
  ]);
  const pressed = dishAt(twice, 0, 1)!;
  const prices = withDish(twice, pressed, () => ({ prezzo: 9 }))[0]!.prodotti.map(({ prezzo }) => prezzo);
  expect(prices).toEqual([0, 9]);
  expect(withoutDish(twice, pressed)[0]!.prodotti).toEqual([twice[0]!.prodotti[0]]);
});

test('Two formulas of one name would have one price, two categories have none', () => {
  const formulas = (...names: string[]) => menuFrom(names.map((nome) => ({ nome, is_ayce: true })));
  const [lunch, twins] = [formulas('Sushi'), formulas('Sushi', 'Sushi')];
  expect(() => withoutTwins(lunch, twins)).toThrow('Sushi');
  expect(withoutTwins(twins, [...twins, ...menu(['Vini'])])).toHaveLength(3);
  expect(withoutTwins(lunch, [...lunch, ...menu(['Sushi'])])).toHaveLength(2);
});

test('What a colleague has removed is not changed, and nothing else in its place', () => {
  for (const left of [menu(['Primi', 'riso'], ['Menu', 'riso']), menu(['Menu'], ['Menu', 'pesce']), []])
    expect(() => priced(left)).toThrow(GoneMeanwhile);
  const second = categoryAt(seen, 2)!;
  expect(() => withCategory(menu(['Menu']), second, () => ({ nome: 'Altro' }))).toThrow(GoneMeanwhile);
});

test.each<[string, Category[], number, Category[], number]>([
  ['the first of two with one name has left', seen, 2, menu(['Menu', 'riso', 'pesce']), 0],
  ['the one itself has left, not the other', seen, 1, menu(['Menu', 'riso', 'pesce']), -1],
  ['it has another name', seen, 0, menu(['Menu'], ['Paste', 'pasta', 'riso'], ['Menu']), 1],
  [
    'another one has the same dishes',
    menu(['Pranzo', 'riso'], ['Cena', 'riso']),
    0,
    menu(['Cena', 'riso']),
    -1,
  ],
  ['it was empty, and so is a new one', menu(['Primi']), 0, menu(['Vini']), -1],
  ['it was one of two that are alike', menu(['Primi'], ['Primi']), 0, menu(['Primi']), -1],
])('A category is found again, or none is: %s', (_, before, position, now, place) => {
  expect(placeOf(now, categoryAt(before, position)!)).toBe(place);
});

test('Extras that two managers edit at once are kept of both', () => {
  const extras = (text: string): Extra[] =>
    text.split(' ').map(([id, price]) => ({ id_catalogo: id!, nome: id!, prezzo: Number(price) }));
  const merged = mergedExtras(extras('a1 b1 d1 f3'), extras('a1 b1 c1 f1'), extras('a2 c1 e1 f1'));
  expect(merged.map(({ nome, prezzo }) => nome + prezzo)).toEqual(['a2', 'd1', 'f3', 'e1']);
});
