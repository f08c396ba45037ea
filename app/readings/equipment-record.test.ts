import { expect, test } from 'vitest';
import { byName, type Equipment, equipmentFrom, findMachine } from './equipment-record';

const fridge = (max: number, rest: Partial<Equipment> = {}) => equipmentFrom({ name: 'Frigo', max, ...rest });

test.each([
  ['one switched off', [fridge(4), fridge(8, { active: false })], 4],
  ['one in the trash', [fridge(4, { active: false }), fridge(8, { deleted: true })], 4],
  ['both in use', [fridge(4), fridge(8)], 8],
])('which of two fridges with the same name counts: %s', (_, equipment, max) => {
  expect(byName(equipment).Frigo?.max).toBe(max);
});

test('equipment without a "type" field gets its type from the older "tipo" field', () => {
  expect(equipmentFrom({ tipo: 'olio' }).type).toBe('olio');
  expect(equipmentFrom({ tipo: 'olio', type: 'spa' }).type).toBe('spa');
});

test('equipment types and photo settings are recognised in upper and lower case', () => {
  const records = [{ type: 'Olio' }, { tipo: ' CALDO ' }, { photoRule: 'mandatory' }, { type: 7 }].map(
    equipmentFrom,
  );
  expect(records.map(({ type }) => type)).toEqual(['olio', 'caldo', 'freddo', 'freddo']);
  expect(records[2]!.photoRule).toBe('MANDATORY');
});

test('equipment without a name is left out of the list of equipment', () => {
  expect(byName([equipmentFrom({ max: 4 }), fridge(8)])).toEqual({ Frigo: fridge(8) });
});

test('a machine is found by a former name, unless another machine has that name now', () => {
  const fryer = equipmentFrom({ name: 'Sala', type: 'olio', nomi_precedenti: ['Bassa', 'Frigo'] });
  const equipment = byName([fryer, fridge(4)]);
  const types = ['Sala', 'Bassa', 'Frigo', 'Altra'].map((name) => findMachine(name, equipment)?.type);
  expect(types).toEqual(['olio', 'olio', 'freddo', undefined]);
  expect(equipment.Sala?.nomi_precedenti).toEqual(['Bassa']);
});
