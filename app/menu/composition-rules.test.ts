import { expect, test } from 'vitest';
import type { ChoiceGroup } from '../ordering/composed';
import { composedDishes, compositionToStore, newComposition, problemOf } from './composition-rules';

const sauces: ChoiceGroup = {
  nome: ' Salse ',
  max_scelte: 1,
  opzioni: [{ id_catalogo: 'soia', nome: 'Soia', supplemento: 0.5 }],
};
const empty: ChoiceGroup = { nome: 'Nuovo Gruppo', max_scelte: 0, opzioni: [] };
const entered = { isOn: true, included: '', least: '-2', beyond: '1,5' };

test.each([
  ['empty groups are left out', entered, [sauces, empty], true, 1],
  ['with empty groups only, it has no choices', entered, [empty], false, 0],
  ['it keeps its groups while they are off', { ...entered, isOn: false }, [sauces], false, 1],
])('saving a composed dish: %s', (_, typed, groups, attivo, count) => {
  const stored = compositionToStore(typed, groups);
  expect(stored).toMatchObject({ attivo, max_inclusi: 1, min_obbligatori: 0, prezzo_extra_oltre: 1.5 });
  expect(stored.gruppi.map(({ nome }) => nome)).toEqual(Array(count).fill('Salse'));
});

test('a group of choices without a name gets a default name', () => {
  expect(compositionToStore(entered, [{ ...sauces, nome: ' ' }]).gruppi[0]!.nome).toBe('Opzioni');
});

test.each([
  ['empty', {}, [empty]],
  ['off', { isOn: false }, [sauces]],
  // Two sauces are offered, one is included. A second one can be chosen only if extras have a price.
  ['too many', { least: '2', beyond: '0' }, [sauces, { ...sauces, nome: 'Altre' }]],
  ['too many', { least: '3' }, [sauces, { ...sauces, nome: 'Altre' }]],
  [undefined, { least: '2' }, [sauces, { ...sauces, nome: 'Altre' }]],
])('saving a composed dish reports its problem: %s', (problem, typed, groups) => {
  expect(problemOf(compositionToStore({ ...entered, ...typed }, groups))).toBe(problem);
});

test('a composed dish can copy the groups of other composed dishes', () => {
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
