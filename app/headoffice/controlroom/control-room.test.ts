import { expect, test } from 'vitest';
import type { Equipment, EquipmentMap } from '../../readings/equipment-record';
import { groupRecordFrom } from '../register/group-record';
import { alarmsOf, machinesOf } from './machines';
import { unitsOf } from './units';
import { startOfPeriod } from './waste-period';

const machine = (name: string, type: string, more: Partial<Equipment> = {}) =>
  ({ name, type, active: true, deleted: false, ...more }) as Equipment;

const equipment = new Map<string, EquipmentMap>([
  [
    'Bar',
    {
      Frigo: machine('Frigo', 'freddo'),
      Olio: machine('Olio', 'olio'),
      Vecchio: machine('Vecchio', 'freddo', { deleted: true }),
      Spento: machine('Spento', 'freddo', { active: false }),
    },
  ],
  [
    'Terme',
    {
      Vasca: machine('Vasca', 'spa'),
      Idro: machine('Idro', 'spa', { active: false }),
      Gone: machine('Gone', 'spa', { deleted: true }),
    },
  ],
]);

test('a machine is one alarm when any reading of the day was bad', () => {
  const reading = (locale: string, macchinario: string, esito: string) =>
    groupRecordFrom({ type: 'temperature', locale, macchinario, esito });
  const machines = machinesOf(
    [
      reading('Terme', 'Vasca', '✅ VALORI CONFORMI'),
      reading('Bar', 'Frigo', '✅ CONFORME'),
      reading('Bar', 'Frigo', '⚠️ FUORI RANGE'),
      reading('Bar', 'Frigo', '⚠️ FUORI RANGE'),
      reading('Bar', 'Olio', 'CAMBIO OLIO'),
      reading('Bar', 'Olio', '⛔ SCARTO (27%) - SPEGNERE E CAMBIARE'),
      reading('Bar', 'Vecchio', '⚠️ FUORI RANGE'),
      reading('Bar', 'Spento', '⚠️ FUORI RANGE'),
      reading('Altrove', 'Frigo', '⚠️ ATTENZIONE (CAMBIO PREVISTO)'),
      reading('', 'Frigo', '⚠️ FUORI RANGE'),
      groupRecordFrom({ type: 'ambiente', locale: 'Bar', macchinario: 'Cantina', esito: 'FUORI' }),
      groupRecordFrom({ type: 4, locale: 'Bar' }),
    ],
    equipment,
  );
  expect(
    machines.map(({ latest, family, isBadNow, isAlarm }) =>
      [latest.locale, latest.macchinario, family, isBadNow, isAlarm].join(' '),
    ),
  ).toEqual([
    'Altrove Frigo cold false false',
    'Bar Frigo cold false true',
    'Bar Olio oil false true',
    'Bar Vecchio cold true true',
    'Terme Vasca pool false false',
  ]);
  expect(alarmsOf(machines)).toEqual({ oil: 1, others: 2 });
});

test('a store works as soon as anything was recorded, a pool while it is switched on', () => {
  const stores = [{ id: 'Bar' }, { id: 'Terme' }, { id: 'Camera', type: 'rooms' as const }];
  const today = [groupRecordFrom({ type: 'checklist', is_lost: true, locale: 'Bar' })];
  expect(unitsOf({ stores, today, equipment })).toEqual({
    stores: [
      { name: 'Bar', isWorking: true },
      { name: 'Terme', isWorking: false },
    ],
    rooms: [{ name: 'Camera', isWorking: false }],
    pools: [
      { name: 'Terme (Vasca)', isWorking: true },
      { name: 'Terme (Idro)', isWorking: false },
    ],
    vans: [],
  });
});

test.each([
  ['oggi', new Date(2026, 0, 1)],
  ['settimana', new Date(2025, 11, 25)],
  ['mese', new Date(2026, 0, 1)],
  ['anno', new Date(2026, 0, 1)],
] as const)('%s, on New Year’s Day, begins at midnight', (period, start) => {
  expect(startOfPeriod(period, new Date(2026, 0, 1, 23, 59))).toEqual(start);
});
