import { expect, test } from 'vitest';
import type { ChoiceGroup } from '../ordering/composed';
import { composedDishes, compositionToStore, hindranceOf, newComposition } from './composition-rules';

const sauces: ChoiceGroup = {
  nome: ' Salse ',
  max_scelte: 1,
  opzioni: [{ id_catalogo: 'soia', nome: 'Soia', supplemento: 0.5 }],
};
const empty: ChoiceGroup = { nome: 'Nuovo Gruppo', max_scelte: 0, opzioni: [] };
const entered = { isOn: true, included: '', least: '-2', beyond: '1,5' };

test.each([
  ['a group without options is left out', entered, [sauces, empty], true, 1],
  ['with empty groups alone the dish is a plain one', entered, [empty], false, 0],
  ['switched off, it keeps its groups', { ...entered, isOn: false }, [sauces], false, 1],
])('A composed dish is stored as it can be ordered: %s', (_, typed, groups, attivo, count) => {
  const stored = compositionToStore(typed, groups);
  expect(stored).toMatchObject({ attivo, max_inclusi: 1, min_obbligatori: 0, prezzo_extra_oltre: 1.5 });
  expect(stored.gruppi.map(({ nome }) => nome)).toEqual(Array(count).fill('Salse'));
});

test('A group whose name was emptied still has one: choices refer to it', () => {
  expect(compositionToStore(entered, [{ ...sauces, nome: ' ' }]).gruppi[0]!.nome).toBe('Opzioni');
});

test.each([
  ['empty', {}, [empty]],
  ['off', { isOn: false }, [sauces]],
  // Two sauces are offered and one is included: what more would cost decides whether a second one can be chosen.
  ['too many', { least: '2', beyond: '0' }, [sauces, { ...sauces, nome: 'Altre' }]],
  ['too many', { least: '3' }, [sauces, { ...sauces, nome: 'Altre' }]],
  [undefined, { least: '2' }, [sauces, { ...sauces, nome: 'Altre' }]],
])('Whoever saves a composed dish hears why nobody can put it together: %s', (hindrance, typed, groups) => {
  expect(hindranceOf(compositionToStore({ ...entered, ...typed }, groups))).toBe(hindrance);
});

test('Groups are copied from other dishes that have some', () => {
  const dish = (nome: string, componibile?: object) => ({
    id_catalogo: nome,
    nome,
    prezzo: 1,
    ...(componibile && { componibile: { ...newComposition(), ...componibile } }),
  });
  const prodotti = [
    dish('Bowl', {}),
    dish('Poke', {}),
    dish('Off', { attivo: false }),
    dish('None', { gruppi: [] }),
    dish('Plain'),
  ];
  const menu = [{ nome: 'Piatti', partita: 'cucina' as const, prodotti }];
  expect(composedDishes(menu, { category: 0, position: 0 }).map(({ name }) => name)).toEqual([
    'Piatti → Poke (1 gruppi)',
  ]);
});
