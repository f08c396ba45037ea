import { beforeAll, describe, expect, test } from 'vitest';
import { loadAllTables } from '../../shell/dictionary';
import { belongsTo, type Category, type Origin } from './categories';
import { type GroupRecord, groupRecordFrom } from './group-record';
import { factsOf } from './row-facts';

beforeAll(loadAllTables);

const STORE: Origin = { isRoom: false };
const ROOM: Origin = { isRoom: true };
const done = { task: 'Luci', esito: 1, tipo: 'check' };
const failed = { item: 'Forno', status: 'NO' };
const machines = { task: 'Rilevazione Parametri', esito: 1, tipo: 'macchinari' };

const factsOfStored = (stored: object, origin = STORE) => {
  const { kind, subject, outcome, isFine } = factsOf(groupRecordFrom(stored), origin);
  return [`${kind} | ${subject}`, `${isFine ? 'ok' : 'bad'} ${outcome}`];
};

describe('a row of the group register shows what was recorded, and its outcome', () => {
  test.each<[string, stored: object, what: string, outcome: string, origin?: Origin]>([
    [
      'a lost phase',
      { type: 'checklist', is_lost: true, fase: 'CHIUSURA', esito: 'PERSA', dati: [failed] },
      '❌ WORKFLOW PERSO: CHIUSURA | ',
      'bad PERSA (NON GIUSTIF.)',
    ],
    [
      'a justified phase',
      { is_lost: true, giustificata: true, fase: 'apertura', is_daily_mode: true },
      '❌ WORKFLOW PERSO: FASE UNICA | ',
      'bad GIUSTIFICATA',
    ],
    [
      'a missed phase without a name',
      { is_lost: true, fase: null },
      '❌ WORKFLOW PERSO: N/D | ',
      'bad PERSA (NON GIUSTIF.)',
    ],
    [
      'a buffet record, even if all its checks are fine',
      { type: 'buffet', prodotto: 'Yogurt', esito: 'SMALTITO (Food Waste)', dati: [done] },
      '🥐 EXPO BUFFET | Yogurt',
      'bad SMALTITO (FOOD WASTE)',
    ],
    [
      'a signed phase',
      { type: 'checklist', fase: 'APERTURA', esito: 'COMPLETED', dati: [done, machines] },
      '✅ WORKFLOW APERTURA | ',
      'ok REGISTRATO',
    ],
    [
      'a phase with a failed check',
      { type: 'checklist', fase: 'HK_FERMATA', dati: [done, failed] },
      '🛏️ ROOMS: RASSETTO FERMATA | ',
      'bad ANOMALIE RILEVATE',
      ROOM,
    ],
    [
      'a phase with only readings',
      { type: 'checklist', fase: 'TURNO', dati: [machines] },
      '🌡️ RILEVAZIONI | ',
      'ok REGISTRATO',
    ],
    [
      'a delivery',
      { type: 'merci', fornitore: 'Rossi', esito: 'NON CONFORME / ATTENZIONE' },
      '📦 RICEVIMENTO MERCI | 🚚 Rossi',
      'bad NON CONFORME / ATTENZIONE',
    ],
    [
      'linen',
      { type: 'lavanderia', mittente: 'Hotel', esito: 'SPORCO INVIATO' },
      '🧺 BIANCHERIA | 🔄 Da: Hotel A: N/D',
      'ok SPORCO INVIATO',
    ],
    [
      'a water check saved in English',
      { type: 'legionella', esito: '🚨 NON-COMPLIANT (Legionella Risk)' },
      '💧 LEGIONELLA | Impianto Idrico',
      'bad 🚨 NON-COMPLIANT (LEGIONELLA RISK)',
    ],
    [
      'a water check without an outcome',
      { type: 'legionella' },
      '💧 LEGIONELLA | Impianto Idrico',
      'bad REGISTRATO',
    ],
    [
      'gas',
      { type: 'gas', macchinario: 'CO2', esito: 'CARICO MAGAZZINO' },
      '💨 GAS & CO2 | 🛢️ CO2',
      'ok REGISTRATO',
    ],
    ['cancelled gas', { type: 'gas_storno', esito: 'ANNULLED' }, '💨 GAS & CO2 | 🛢️ N/D', 'bad ANNULLATO'],
    [
      'used oil',
      { type: 'smaltimento_olio', macchinario: 'Fusto 1', esito: 'TRAVASO INTERNO' },
      '🛢️ OLIO ESAUSTO | 🔄 Fusto 1',
      'ok TRAVASO INTERNO',
    ],
    [
      'waste',
      { type: 'scarti', macchinario: 'Latte', esito: 'NON CONFORME' },
      '🗑️ SCARTI E SPRECHI | 🗑️ Latte',
      'bad NON CONFORME',
    ],
    [
      'cleaning',
      { type: 'pulizia', taskNome: 'Cappa', esito: 'COMPLETATO (IN RITARDO)' },
      '🧹 PULIZIE (MCS) | ✅ Cappa',
      'ok COMPLETATO (IN RITARDO)',
    ],
    [
      'cleaning that was missed',
      { type: 'pulizia', taskNome: 'Cappa', esito: 'NON ESEGUITO (MANCATO)' },
      '🧹 PULIZIE (MCS) | ❌ Cappa',
      'bad NON ESEGUITO (MANCATO)',
    ],
    [
      'a swab',
      { type: 'tampone', punto_prelievo: 'Banco', esito: 'NON CONFORME' },
      '🔬 TAMPONI E ANALISI | Banco',
      'bad NON CONFORME',
    ],
    [
      'a fridge',
      { type: 'temperature', macchinario: 'Frigo', esito: '✅ ✅  Conforme' },
      '❄️ FRIGORIFERI | Frigo',
      'ok ✅ CONFORME',
    ],
    [
      'fryer oil that must be replaced',
      { type: 'temperature', macchinario: 'Friggitrice', esito: '⛔ SCARTO (27%) - SPEGNERE E CAMBIARE' },
      '🍟 FRIGGITRICE | Friggitrice',
      'bad ⛔ SCARTO (27%) - SPEGNERE E CAMBIARE',
    ],
    [
      'a fryer, known by its equipment',
      { type: 'temperature', macchinario: 'Fryer 1' },
      '🍟 FRIGGITRICE | Fryer 1',
      'ok REGISTRATO',
      { isRoom: false, machine: 'olio' },
    ],
    [
      'a cold room for oil and wine',
      { type: 'temperature', macchinario: 'Cella Olio e Vino' },
      '❄️ FRIGORIFERI | Cella Olio e Vino',
      'ok REGISTRATO',
      { isRoom: false, machine: 'freddo' },
    ],
    [
      'a deleted pool, known by its values',
      { type: 'temperature', macchinario: 'Vasca', cloro: 0, esito: '⚠️ VALORI FUORI RANGE' },
      '🏊 PISCINA / SPA | Vasca',
      'bad ⚠️ VALORI FUORI RANGE',
    ],
    [
      'a pool, known by its equipment',
      { type: 'temperature', macchinario: 'Vasca', cloro: null, ph: '' },
      '🏊 PISCINA / SPA | Vasca',
      'ok REGISTRATO',
      { isRoom: false, machine: 'spa' },
    ],
    [
      'a thermal cycle',
      { type: 'temperature', macchinario: 'Forno', tipo_ciclo: 'Cottura' },
      '🔥 CICLO TERMICO | Forno',
      'ok REGISTRATO',
    ],
    [
      'a sensor',
      { type: 'ambiente', macchinario: 'Cantina' },
      '📡 AMBIENTE (IoT) | Cantina',
      'ok REGISTRATO',
    ],
    [
      'lost property',
      { type: 'audit', macchinario: 'Reception', esito: 'COMPLETED' },
      '❄️ FRIGORIFERI | Reception',
      'ok COMPLETATO',
    ],
    [
      'an old phase without checks',
      { type: 'checklist', esito: 'RITARDO' },
      '🛏️ ROOMS | ',
      'bad RITARDO',
      ROOM,
    ],
    ['an empty record', {}, '✅ WORKFLOW | ', 'ok REGISTRATO'],
    [
      'numbers and lists in place of texts',
      { type: 7, macchinario: 12, esito: [], dati: 'x', fase: {}, operatore: 3 },
      '❄️ FRIGORIFERI | 12',
      'ok REGISTRATO',
    ],
    [
      'unreadable checks',
      { type: 'checklist', fase: 4, dati: [null, 3, { task: {} }] },
      '✅ WORKFLOW 4 | ',
      'bad ANOMALIE RILEVATE',
    ],
  ])('the row for %s shows its kind, subject and outcome', (_, stored, what, outcome, origin) => {
    expect(factsOfStored(stored, origin)).toEqual([what, outcome]);
  });

  test('a row shows only the beginning of a text of a million characters', () => {
    const endless = 'x'.repeat(1_000_000);
    const facts = factsOfStored({ type: 'temperature', macchinario: endless, esito: endless });
    expect(facts.join('').length).toBeLessThan(1000);
  });
});

test.each<[Category, object, Origin, boolean]>([
  ['ALL', {}, STORE, true],
  ['temperature', { type: 'temperature' }, { ...STORE, machine: 'caldo' }, true],
  ['temperature', { type: 'ambiente' }, STORE, true],
  ['temperature', { type: 'temperature' }, { ...STORE, machine: 'spa' }, false],
  ['spa', { type: 'temperature' }, { ...STORE, machine: 'spa' }, true],
  ['spa', { type: 'temperature', cloro: 1 }, STORE, false],
  ['checklist', { type: 'audit' }, STORE, true],
  ['checklist', { type: 'checklist' }, ROOM, false],
  ['rooms', { type: 'checklist' }, ROOM, true],
  ['gas', { type: 'gas_storno' }, STORE, true],
  ['merci', { tipo_registro: 'merci' }, STORE, true],
  ['scarti', { type: 'merci' }, STORE, false],
])('category %s includes %o from %o: %s', (category, stored, origin, belongs) => {
  expect(belongsTo(category, groupRecordFrom(stored) as GroupRecord, origin)).toBe(belongs);
});
