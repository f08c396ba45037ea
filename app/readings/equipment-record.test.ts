import { expect, test } from 'vitest';
import { byName, type Equipment, fromRecord, machineCalled } from './equipment-record';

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

test('a type is known in whatever letters: a fryer judged as a fridge would keep its spent oil', () => {
  const records = [{ type: 'Olio' }, { tipo: ' CALDO ' }, { photoRule: 'mandatory' }, { type: 7 }].map(
    fromRecord,
  );
  expect(records.map(({ type }) => type)).toEqual(['olio', 'caldo', 'freddo', 'freddo']);
  expect(records[2]!.photoRule).toBe('MANDATORY');
});

test('no reading is taken of what has no name', () => {
  expect(byName([fromRecord({ max: 4 }), fridge(8)])).toEqual({ Frigo: fridge(8) });
});

test('an older reading belongs to what its machine is called now, unless another one has the name', () => {
  const fryer = fromRecord({ name: 'Sala', type: 'olio', nomi_precedenti: ['Bassa', 'Frigo'] });
  const equipment = byName([fryer, fridge(4)]);
  const types = ['Sala', 'Bassa', 'Frigo', 'Altra'].map((name) => machineCalled(name, equipment)?.type);
  expect(types).toEqual(['olio', 'olio', 'freddo', undefined]);
  expect(equipment.Sala?.nomi_precedenti).toEqual(['Bassa']);
});
