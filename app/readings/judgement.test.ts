import { describe, expect, test } from 'vitest';
import { typedNumber } from '../ground/numbers';
import { type Equipment, equipmentFrom } from './equipment-record';
import { isOilChangeDue, judge, type Measured } from './judgement';

const room: Partial<Equipment> = { min: 0, max: 4 };
const freezer: Partial<Equipment> = { min: -22, max: -18 };
const fryer: Partial<Equipment> = { type: 'olio', max: 25 };
const pool: Partial<Equipment> = { type: 'spa', min: 26, max: 30, minCloro: 0.7, maxCloro: 1.5 };
const oven: Partial<Equipment> = { type: 'caldo', min: 0, max: 1 };
const sensor: Partial<Equipment> = { type: 'ambiente', max: 25 };

const equipment = (record: Partial<Equipment>) => equipmentFrom({ name: 'Frigo', ...record });
const water = (value: number, chlorine: number | null, ph: number | null) => ({ value, chlorine, ph });
const core = (cycle: string, value: number) => ({ value, cycle });

describe('the outcome of a reading depends on the type and limits of its equipment', () => {
  test.each<[Partial<Equipment>, Measured, string | undefined]>([
    [room, { value: null }, undefined],
    [room, { value: 0 }, '✅ CONFORME'],
    [room, { value: 4 }, '✅ CONFORME'],
    [room, { value: -3 }, '✅ IN TOLLERANZA'],
    [room, { value: 7 }, '✅ IN TOLLERANZA'],
    [room, { value: -3.1 }, '⚠️ FUORI RANGE'],
    [room, { value: 7.01 }, '⚠️ FUORI RANGE'],
    [freezer, { value: -15 }, '✅ IN TOLLERANZA'],
    [freezer, { value: -14.9 }, '⚠️ FUORI RANGE'],
    [{ min: 0, max: 2.4 }, { value: 5.4 }, '✅ IN TOLLERANZA'],
    [sensor, { value: -40 }, '✅ CONFORME'],
    [fryer, { value: 21.9 }, '✅ OLIO CONFORME'],
    [fryer, { value: 22 }, '⚠️ ATTENZIONE (CAMBIO PREVISTO)'],
    [fryer, { value: 25 }, '⚠️ ATTENZIONE (CAMBIO PREVISTO)'],
    [fryer, { value: 25.1 }, '⛔ SCARTO (25.1%) - SPEGNERE E CAMBIARE'],
    [pool, water(28, 1.5, 7.5), '✅ VALORI CONFORMI'],
    [pool, water(28, 1.6, 7.2), '⚠️ VALORI FUORI RANGE'],
    [pool, water(28, 1, 7.6), '⚠️ VALORI FUORI RANGE'],
    [pool, water(25.9, 1, 7.2), '⚠️ VALORI FUORI RANGE'],
    [pool, water(28, null, 7.2), undefined],
    [pool, water(28, 1, null), undefined],
    [oven, core('Abbattimento +3°C', 3), '✅ CICLO CONFORME'],
    [oven, core('Abbattimento +3°C', 3.1), '⚠️ CICLO NON CONFORME'],
    [oven, core('Surgelazione -18°C', -18), '✅ CICLO CONFORME'],
    [oven, core('Surgelazione -18°C', -17.9), '⚠️ CICLO NON CONFORME'],
    [oven, core('Cottura', 64.9), '⚠️ CICLO NON CONFORME'],
    [oven, core('Pastorizzazione', 85), '✅ CICLO CONFORME'],
    [oven, core('Pastorizzazione', 84.9), '⚠️ CICLO NON CONFORME'],
    [oven, core('Mantenimento / Sous-Vide', 59.9), '⚠️ CICLO NON CONFORME'],
  ])('equipment %o with reading %o is judged as "%s"', (record, measured, words) => {
    const judgement = judge(equipment(record), measured);
    expect(judgement?.words).toBe(words);
    // These words in a stored outcome mark the reading as not compliant.
    if (words) expect(judgement?.compliant).toBe(!/SCARTO|FUORI RANGE|NON CONFORME/.test(words));
  });
});

test.each([
  [21.9, false],
  [22, true],
  [25, true],
  [25.1, false],
])('oil at %s percent (limit 25) is due for a change soon: %s', (share, due) => {
  expect(isOilChangeDue(share, equipment(fryer))).toBe(due);
});

test.each([
  ['3,5', 3.5],
  [' -18.2', -18.2],
  ['4.5°', 4.5],
  ['0', 0],
  ['-', null],
  ['abc', null],
  ['', null],
])('typed "%s" is read as %s', (typed, number) => {
  expect(typedNumber(typed)).toBe(number);
});

test.each([
  [{ min: '−22 °C', max: '-18' }, -10, '⚠️ FUORI RANGE'],
  [{ min: '−22', max: '−18,5' }, -19, '✅ CONFORME'],
  [{ min: 0, max: 'max 4' }, 15, '⚠️ LIMITE ILLEGGIBILE - NON CONFORME'],
  [{ min: 0, max: ['4'] }, 2, '⚠️ LIMITE ILLEGGIBILE - NON CONFORME'],
  [{ type: 'olio', max: 'venticinque' }, 10, '⚠️ LIMITE ILLEGGIBILE - NON CONFORME'],
  [{ min: '', max: null }, 15, '✅ CONFORME'],
])('with limits stored as %j, a reading of %s is judged as "%s"', (record, value, words) => {
  const judgement = judge(equipmentFrom({ name: 'Frigo', ...record }), { value });
  expect(judgement).toMatchObject({ words, compliant: words === '✅ CONFORME' });
});
