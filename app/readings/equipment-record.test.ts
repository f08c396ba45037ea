import { expect, test } from 'vitest';
import { byName, type Equipment, fromRecord } from './equipment-record';

const fridge = (max: number, rest: Partial<Equipment> = {}) => fromRecord({ name: 'Frigo', max, ...rest });

test.each([
  ['switched off', [fridge(4), fridge(8, { active: false })], 4],
  ['in the trash', [fridge(4, { active: false }), fridge(8, { deleted: true })], 4],
  ['both in use', [fridge(4), fridge(8)], 8],
])('the name of a fridge that was replaced belongs to the new one: %s', (_, equipment, max) => {
  expect(byName(equipment).Frigo?.max).toBe(max);
});

test('older records name their type in another field', () => {
  expect(fromRecord({ tipo: 'olio' }).type).toBe('olio');
  expect(fromRecord({ tipo: 'olio', type: 'spa' }).type).toBe('spa');
});

test('no reading is taken of what has no name', () => {
  expect(byName([fromRecord({ max: 4 }), fridge(8)])).toEqual({ Frigo: fridge(8) });
});
