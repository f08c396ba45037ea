import { expect, test } from 'vitest';
import type { LinenRecord } from '../../hotel/laundry/linen-record';
import type { Equipment, EquipmentMap } from '../../readings/equipment-record';
import { groupRecordFrom } from '../register/group-record';
import { addMovements, companyLinen, EMPTY_BOOK, sumOf } from './linen';
import { alarmsOf, machinesOf } from './machines';
import { drumLines, fullDrumLines, type StockLine, totalOf } from './stocks';
import { unitsOf } from './units';
import { startOfPeriod } from './waste-period';

const machine = (name: string, type: string, more: Partial<Equipment> = {}) =>
  ({ name, type, active: true, deleted: false, ...more }) as Equipment;

const equipment = new Map<string, EquipmentMap>([
  [
    'Bar',
    {
      Frigo: machine('Frigo', 'freddo'),
      Olio: machine('Olio', 'olio', { nomi_precedenti: ['Bassa'] }),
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

test('a machine with any bad reading today is one alarm, unless it is switched off', () => {
  const reading = (locale: string, macchinario: string, esito: string) =>
    groupRecordFrom({ type: 'temperature', locale, macchinario, esito });
  const machines = machinesOf(
    [
      reading('Terme', 'Vasca', '✅ VALORI CONFORMI'),
      reading('Bar', 'Frigo', '✅ CONFORME'),
      reading('Bar', 'Frigo', '⚠️ FUORI RANGE'),
      reading('Bar', 'Frigo', '⚠️ FUORI RANGE'),
      reading('Bar', 'Olio', 'CAMBIO OLIO'),
      reading('Bar', 'Bassa', '⛔ SCARTO (27%) - SPEGNERE E CAMBIARE'),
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
    machines.map(({ latest, family, isBadNow, alarm }) =>
      [latest.locale, latest.macchinario, family, isBadNow, Boolean(alarm)].join(' '),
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

test('a store counts as working after a record today, and a pool while it is switched on', () => {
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
] as const)('on New Year’s Day, the period "%s" starts at midnight', (period, start) => {
  expect(startOfPeriod(period, new Date(2026, 0, 1, 23, 59))).toEqual(start);
});

test('a drum counts as nearly full from 80% on, or with oil in it if its size is unknown', () => {
  const drum = (litri_attuali: number, max_litri: number) => ({ litri_attuali, max_litri });
  const drums = { C: drum(160, 200), A: drum(190, 200), B: drum(155, 200), D: drum(5, 0), E: drum(0, 200) };
  const store = { store: 'Bar', isServed: false, stock: {}, connected: {}, drums };
  const toned = (lines: StockLine[]) => lines.map(({ name, tone, more }) => `${name} ${tone} ${more}`);
  expect(toned(fullDrumLines(store))).toEqual([
    '🛢️ A bad su 200 Lt (95%)',
    '🛢️ C warn su 200 Lt (80%)',
    '🛢️ D bad su 1 Lt (500%)',
  ]);
  expect(drumLines(store).map(({ tone }) => tone)).toEqual(['bad', 'warn', 'warn', 'bad', 'ok']);
  expect(totalOf(drumLines(store))).toBe(510);
});

test('linen counts at the place to which it was last sent: a store or a laundry', () => {
  const today = new Date(2026, 2, 2);
  const move = (
    esito: string,
    mittente: string,
    destinatario: string,
    valore: number,
    timestamp = today.getTime(),
  ) => ({ esito, mittente, destinatario, valore, timestamp }) as LinenRecord;
  const movements = [
    move('PULITO RICEVUTO', 'Bianchi', 'Bar', 20, 0),
    move('SPORCO INVIATO', 'Bar', 'HUB ', 12),
    move('SPORCO INVIATO', 'Hub', 'Bianchi', 5),
    move('PULITO RICEVUTO', 'Bianchi', 'Hub', 3),
  ];
  const company = { hub: 'Hub', stores: ['Bar', 'Hub'], today, unknown: '?' };
  const book = addMovements(EMPTY_BOOK, movements, company);
  // Adding the movements in two parts gives the same stocks as adding them all at once.
  for (const place of movements.keys())
    expect(
      addMovements(
        addMovements(EMPTY_BOOK, movements.slice(0, place), company),
        movements.slice(place),
        company,
      ),
    ).toEqual(book);
  const linen = companyLinen(book, company);
  expect(sumOf(linen.stores, 'pulito')).toBe(8);
  expect(sumOf(linen.hub, 'sporco')).toBe(12);
  expect(sumOf(linen.outside, 'sporco')).toBe(2);
  expect(sumOf(linen.places, 'entratoEsterno')).toBe(3);
  expect(linen.senders).toEqual([['Bar', 12]]);
});
