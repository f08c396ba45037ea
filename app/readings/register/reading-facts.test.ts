/*
 * Checks how a stored reading is turned into an equipment type, value texts and an outcome. Two
 * tables of cases feed partial records to pure functions, so no store, page or clock is needed.
 */
import { describe, expect, test } from 'vitest';
import type { EquipmentType } from '../equipment-record';
import type { StoredReading } from '../reading-record';
import { kindOf, outcomeOf, valuesOf } from './reading-facts';

/**
 * The cast lets a case leave out `macchinario` and `timestamp`, which the three tested functions
 * do not read. A test of `momentOf` would need a timestamp.
 */
const reading = (fields: Partial<StoredReading>) => fields as StoredReading;

describe('the register shows the equipment type, values and outcome of a reading', () => {
  // Without a registered type the fields decide: pH 7 alone gives "spa", with "-" for the missing
  // chlorine. Dashes count as not measured, so the fridge sensor stays "freddo".
  test.each<[string, EquipmentType | undefined, Partial<StoredReading>, EquipmentType, string]>([
    ['a temperature of zero', 'freddo', { temperatura: 0, cloro: null, ph: null }, 'freddo', '0°C'],
    ['a record without a value', 'freddo', {}, 'freddo', 'N/A'],
    ['an oil change', 'olio', { temperatura: 0 }, 'olio', '0% TPM'],
    [
      'a pool without chlorine',
      'spa',
      { temperatura: 28, cloro: 0, ph: 7.2 },
      'spa',
      '🌡️ 28°C | 💧 Cl: 0 | 🧪 pH: 7.2',
    ],
    ['a pool that was removed', undefined, { temperatura: 28, ph: 7 }, 'spa', '🌡️ 28°C | 💧 Cl: - | 🧪 pH: 7'],
    [
      'a thermal cycle under an old name',
      undefined,
      { temperatura: 3, tipo_ciclo: 'Cottura', minuti_ciclo: 90 },
      'caldo',
      "🏁 Fine: 3°C | ⏱️ 90'",
    ],
    [
      'a sensor of a room',
      'ambiente',
      { temperatura: 21, umidita: '45%', lux: 300 },
      'ambiente',
      '21°C | 💧 45% | ☀️ 300',
    ],
    ['a sensor in a fridge', 'freddo', { temperatura: 4, umidita: '--', lux: 5 }, 'freddo', '4°C'],
  ])('equipment type and values shown for %s', (_, equipment, fields, kind, values) => {
    expect(kindOf(reading(fields), equipment)).toBe(kind);
    // Joining the texts checks their order and number too.
    expect(valuesOf(reading(fields), kind).join(' | ')).toBe(values);
  });

  // A stored outcome wins over a corrective action, which decides only where `stato` is missing.
  test.each<[string, Partial<StoredReading>]>([
    ['IN TOLLERANZA', { stato: '✅ IN TOLLERANZA' }],
    ['SCARTO (27%) - SPEGNERE E CAMBIARE', { stato: '⛔ SCARTO (27%) - SPEGNERE E CAMBIARE' }],
    ['CAMBIO OLIO EFFETTUATO', { stato: 'CAMBIO OLIO EFFETTUATO', azione_correttiva: 'Sostituzione' }],
    ['NON CONFORME', { azione_correttiva: 'Regolato termostato' }],
    ['CONFORME', { azione_correttiva: null }],
  ])('outcome shown for a reading: %s', (words, fields) => {
    expect(outcomeOf(reading(fields))).toBe(words);
  });
});
