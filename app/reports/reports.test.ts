import { html, nothing } from 'lit-html';
import { afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { companyHour, detectClockOffset, serverNow } from '../ground/clock';
import { startOfPeriod } from '../headoffice/controlroom/waste-period';
import { groupRecordFrom } from '../headoffice/register/group-record';
import { type EquipmentType, equipmentFrom } from '../readings/equipment-record';
import { legalDateText } from '../shell/dates';
import { loadAllTables } from '../shell/dictionary';
import { closedAt } from '../workflow/day';
import { DEFAULT_SCHEDULE, type Schedule } from '../workflow/schedule-record';
import { daysOf, type PrintPreset } from './chosen';
import { markupOf } from './markup';
import { alarmsIn } from './monthly/alarms';
import { daysOfMonth, monthBefore, monthName, monthsDue } from './monthly/months';
import type { ReportedRecord, ReportedStore } from './report-data';
import type { Column } from './section';
import { housekeeping, phaseOf, phaseOutcome, roomOutcome, workflow } from './sections/checklists';
import { gasLines } from './sections/gas';
import { lossOf, wasAccepted } from './sections/goods';
import { samplingDay } from './sections/hygiene';
import { linen, linenPiles } from './sections/linen';
import { pools, rangeOf, temperatures, thermalCycles } from './sections/readings';

beforeAll(loadAllTables);

const record = (fields: object): ReportedRecord =>
  Object.assign(groupRecordFrom({ locale: 'Trattoria', timestamp: 0, ...fields }), { isRoom: false });

test.each<[PrintPreset, string, string | undefined, string[] | undefined]>([
  ['oggi', '2026-03-03T00:05', undefined, ['2026-03-03', '2026-03-03']],
  ['week', '2026-03-03T12:00', undefined, ['2026-02-24', '2026-03-03']],
  ['mese', '2026-03-31T12:00', undefined, ['2026-03-01', '2026-03-31']],
  ['anno_specifico', '2026-03-31T12:00', '2024', ['2024-01-01', '2024-12-31']],
  ['anno_specifico', '2026-03-31T12:00', '2026', ['2026-01-01', '2026-03-31']],
  ['anno_specifico', '2026-03-31T12:00', '', undefined],
])('the period %s on %s (year: %s) covers the days %j', (preset, now, year, days) => {
  expect(daysOf(preset, year, new Date(now))).toEqual(days);
});

describe.each([
  ['in Rome', 'Europe/Rome', 0],
  ['in Bangkok', 'Asia/Bangkok', 0],
  ['that is five hours ahead', 'Europe/Rome', 5],
  ['that is a day ahead', 'Europe/Rome', 24],
  ['that is a year behind', 'America/New_York', -365 * 24],
])("the head office uses the company's calendar on a device %s", (_, zone, hours) => {
  afterEach(() => {
    vi.unstubAllEnvs();
    vi.useRealTimers();
  });

  test.each([
    // On 31 March, summer time has begun. 2028 is a leap year.
    ['2026-03-31T21:30Z', '2026-03-31', '2026-03-01', '2026_02', ['2026-02-01', '2026-02-28']],
    ['2026-03-31T22:20Z', '2026-04-01', '2026-04-01', '2026_03', ['2026-03-01', '2026-03-31']],
    ['2026-01-31T23:40Z', '2026-02-01', '2026-02-01', '2026_01', ['2026-01-01', '2026-01-31']],
    ['2028-02-29T23:30Z', '2028-03-01', '2028-03-01', '2028_02', ['2028-02-01', '2028-02-29']],
  ])('at %s, today and last month are right', (moment, today, firstOfMonth, month, days) => {
    vi.stubEnv('TZ', zone);
    vi.useFakeTimers({ now: Date.parse(moment) + hours * 3_600_000 });
    detectClockOffset(new Headers({ date: new Date(moment).toUTCString() }), Date.now());
    expect(daysOf('oggi')).toEqual([today, today]);
    expect(startOfPeriod('oggi')).toEqual(companyHour(today, 0));
    expect(startOfPeriod('mese')).toEqual(companyHour(firstOfMonth, 0));
    expect(monthBefore(serverNow()).key).toBe(month);
    expect(daysOfMonth(monthBefore(serverNow()))).toEqual(days);
    expect(legalDateText(companyHour(today, 1), 'it')).toContain(', 01:00:00');
  });
});

describe('a month has to be archived once it is over and its records are complete', () => {
  test('a month is due if it is over and not marked as archived, from January 2026 on', () => {
    const keys = (archived: object, now: string, began = 0) =>
      monthsDue(archived as never, began, new Date(now)).map(({ key }) => key);
    expect(keys({}, '2025-12-31')).toEqual([]);
    expect(keys({}, '2026-01-31')).toEqual([]);
    expect(keys({ '2026_01': true, '2026_02': false }, '2026-04-10')).toEqual(['2026_02', '2026_03']);
    expect(keys({}, '2027-01-31')).toHaveLength(12);
    expect(keys({}, '2026-12-01', new Date('2026-10-31T23:00').getTime())).toEqual(['2026_10', '2026_11']);
    expect(keys({}, '2026-12-01', Number.POSITIVE_INFINITY)).toEqual([]);
  });

  test.each<[string, Schedule, until: string]>([
    ['a restaurant', DEFAULT_SCHEDULE, '2026-02-01T04:00'],
    ['a pizzeria', { CHIUSURA: { start: 23, end: 2 } }, '2026-02-01T04:00'],
    ['a bar that closes at four', { CHIUSURA: { start: 1, end: 4 } }, '2026-02-01T06:00'],
    ['a bakery', { APERTURA: { start: 3, end: 6 }, CHIUSURA: { start: 13, end: 15 } }, '2026-02-01T03:00'],
    ['a store that never closes', { daily_mode: true }, '2026-02-01T04:00'],
  ])('a month is due once %s can no longer sign its last day', (_, schedule, until) => {
    const closed = closedAt('2026-01-31', schedule);
    const keys = (now: number) => monthsDue({}, 0, new Date(now), closed).map(({ key }) => key);
    expect([keys(Date.parse(until) - 1), keys(Date.parse(until))]).toEqual([[], ['2026_01']]);
  });

  test('the days of a month include 29 February in a leap year, and its name is Italian', () => {
    expect(daysOfMonth({ year: 2028, month: 1 })).toEqual(['2028-02-01', '2028-02-29']);
    expect(monthName(monthBefore(new Date('2027-01-31')))).toBe('Dicembre 2026');
  });
});

test('fryer alarms are counted separately, and a late bad reading counts as an alarm and as late', () => {
  const machines: Partial<Record<string, EquipmentType>> = {
    'Fryer 1': 'olio',
    'Cella Olio e Vino': 'freddo',
  };
  const readings = [
    record({ type: 'temperature', macchinario: 'Frigo', esito: '⚠️ FUORI RANGE' }),
    record({ type: 'temperature', macchinario: 'Friggitrice', esito: '⛔ SCARTO (26%)', is_late: true }),
    record({ type: 'temperature', macchinario: 'Frigo', esito: '✅ CONFORME' }),
    record({ type: 'checklist', fase: 'APERTURA', esito: 'RITARDO' }),
    record({ type: 'scarti', esito: 'NON CONFORME' }),
    record({ type: 'temperature', macchinario: 'Fryer 1', esito: '⛔ SCARTO (29%)' }),
    record({ type: 'temperature', macchinario: 'Cella Olio e Vino', esito: '⚠️ FUORI RANGE' }),
  ];
  expect(alarmsIn(readings, ({ macchinario = '' }) => machines[macchinario])).toEqual({
    temperature: 2,
    oil: 2,
    late: 2,
  });
});

describe('in reports, the same outcome can be an alarm for a fridge, but not for a pool', () => {
  const isAlarm = ({ columns }: { columns: Column<ReportedRecord>[] }, esito: string) =>
    columns.find((column) => column.isAlarm)!.isAlarm!(record({ esito }));

  test.each([
    ['⚠️ FUORI RANGE', true, true, false],
    ['⛔ SCARTO (26%) - SPEGNERE E CAMBIARE', false, true, false],
    ['⚠️ CICLO NON CONFORME', true, true, true],
    ['NON-COMPLIANT', true, true, true],
    ['RITARDO', false, true, true],
    ['ANOMALIA TERMICA', false, true, true],
    ['✅ IN TOLLERANZA', false, false, false],
    ['✅ CONFORME', false, false, false],
  ])('"%s" is an alarm for a pool: %s, a fridge: %s, a cycle: %s', (esito, ofPool, ofFridge, ofCycle) => {
    expect([pools(), temperatures(), thermalCycles()].map((section) => isAlarm(section, esito))).toEqual([
      ofPool,
      ofFridge,
      ofCycle,
    ]);
  });
});

test('minibar lots are printed even if their room was deleted', () => {
  const dati = [
    { task: 'Acqua', tipo: 'prodotto', esito: 1, lotti: [{ lotto: 'A7', scadenza: '2026-05-01' }] },
  ];
  const { cell } = workflow().columns[3]!;
  expect(markupOf(cell(record({ type: 'checklist', dati })))).toContain('[L: A7 - S: 2026-05-01]');
});

test('a field stored as null is printed as dashes or left empty, never as "null"', () => {
  const empty = { valore: 3, cloro: null, temp_iniziale: null, minuti_ciclo: null, dettaglio_capi: null };
  const inColumn = ({ columns }: { columns: Column<ReportedRecord>[] }, heading: string) =>
    markupOf(columns.find((column) => column.heading === heading)!.cell(record(empty)));
  expect(inColumn(thermalCycles(), 'T. Iniziale')).toBe('-');
  expect(inColumn(thermalCycles(), 'Tempo')).toBe('-');
  expect(inColumn(pools(), 'Cl. Lib')).toBe('--');
  expect(inColumn(linen(), 'Dettaglio Capi')).toBe('');
});

test('a reading of a deleted store is still printed in the section of its kind of machine', () => {
  const readings = [
    { macchinario: 'Vasca', valore: 28, cloro: 0, ph: 7.2 },
    { macchinario: 'Forno', valore: 75, cloro: null, ph: null, prodotto_lavorato: 'Arrosto' },
    { macchinario: 'Frigo', valore: 3, cloro: null, ph: null },
    { macchinario: 'Vano', valore: 4, type: 'ambiente', ph: 7 },
  ].map((fields) => record({ type: 'temperature', ...fields }));
  const gathered = { records: readings, isOfGroup: true, tickets: [], stores: [] };
  const namesIn = ({ rows }: ReturnType<typeof pools>) =>
    rows(gathered).map(({ macchinario }) => macchinario);
  expect([pools(), thermalCycles(), temperatures()].map(namesIn)).toEqual([
    ['Vasca'],
    ['Forno'],
    ['Frigo', 'Vano'],
  ]);
  const cells = pools().columns.map(({ heading, cell }) => [heading, markupOf(cell(readings[0]!))]);
  expect(Object.fromEntries(cells)).toMatchObject({ 'T.°C': '28°C', 'Cl. Lib': '0', pH: '7.2' });
});

test.each([
  ['an item found in a room', { type: 'audit', azione: 'Registrato Oggetto Smarrito: Anello' }],
  ['a note in a phase without checks', { type: 'checklist', dati: [], note: 'Perso un anello: Anello' }],
])('a report contains %s', (_what, fields) => {
  const found = record({ esito: 'COMPLETED', ...fields });
  for (const { columns } of [housekeeping(), workflow()])
    expect(columns.map(({ cell }) => markupOf(cell(found))).join()).toContain(': Anello');
});

test('the justification of a missed phase is printed, whichever field it is stored in', () => {
  const accepted = { type: 'checklist', is_lost: true, giustificata: true };
  for (const field of ['note', 'giustificazione_note'])
    expect(
      workflow()
        .columns.map(({ cell }) => markupOf(cell(record({ ...accepted, [field]: 'Lutto' }))))
        .join(),
    ).toContain('<i>Lutto</i>');
});

test.each<[object | undefined, string[]]>([
  [undefined, ['-']],
  [{ type: 'freddo', min: 0, max: 4 }, ['0° / 4°']],
  [{ type: 'olio', max: 25 }, ['Max 25%']],
  [{ type: 'ambiente', max: 20, umidita_max: 60, lux_max: 300 }, ['Max 20°', '💧Max 60%', '☀️Max 300lx']],
  [{ type: 'ambiente', min: 10, max: 20 }, ['10°/20°']],
  [{ type: 'ambiente' }, ['-']],
])('the limits of %j are printed as %j', (machine, range) => {
  expect(rangeOf(machine && equipmentFrom(machine))).toEqual(range);
});

describe('reports show the name of each phase and its outcome, such as late or missed', () => {
  const failed = (tipo: string) => [{ task: 'Uno', esito: 0, tipo }];
  test.each([
    [{ esito: 'COMPLETED', dati: [{ task: 'Uno', esito: 1 }] }, 'COMPLETATO', '✅ Completato'],
    [{ esito: 'COMPLETED', dati: failed('check') }, 'ANOMALIE', 'ANOMALIE'],
    [{ esito: 'COMPLETED', dati: failed('prodotto') }, 'COMPLETATO', 'ANOMALIE'],
    [{ esito: 'RITARDO', dati: failed('check') }, '⚠️ RITARDO', '⚠️ RITARDO'],
    [{ esito: 'NON CONFORME' }, 'NON CONFORME', '🚨 Non Conforme'],
    [{ esito: 'PERSA', is_lost: true, dati: failed('check') }, 'PERSA', 'ANOMALIE'],
    [{ esito: 'GIUSTIFICATA', is_lost: true, giustificata: true }, 'GIUSTIFICATA', '🚨 Non Conforme'],
  ])('a phase with %j is printed as "%s", in a room as "%s"', (fields, ofPhase, ofRoom) => {
    expect(phaseOutcome(record(fields)).words).toBe(ofPhase);
    expect(roomOutcome(record(fields)).words).toBe(ofRoom);
  });

  test('the name of a phase is printed in capitals, or as "N/D" if it is missing', () => {
    expect(phaseOf(record({ fase: 'apertura', is_daily_mode: true }))).toBe('FASE UNICA');
    expect(phaseOf(record({ fase: 'turno_1' }))).toBe('TURNO_1');
    expect(phaseOf(record({}))).toBe('N/D');
  });
});

test('deliveries, waste and sampling days are also read from older and English records', () => {
  expect(
    ['CONFORME', 'COMPLETED', 'NON CONFORME / ATTENZIONE', ''].map((esito) => wasAccepted(record({ esito }))),
  ).toEqual([true, true, false, false]);
  const losses = ['SCARTO: 1 l - Danno: € 3.10 - x', 'WASTE: 1 l - Loss: € 4.35 - x', null, 'Danno: € ?'];
  expect(lossOf(losses.map((azione) => ({ azione })))).toBeCloseTo(7.45);
  expect(['2026-03-05', 'marzo'].map(samplingDay)).toEqual(['05/03/2026', 'marzo']);
});

test("a store's gas section lists its own cylinders, its tanks and the connected cylinders", () => {
  const store = (gas_hub_mode?: 'SLAVE'): ReportedStore => ({
    name: 'Bar',
    record: { features: { gas_hub_mode } },
    equipment: {},
    stock: {
      Azoto: { pieni: [{ lotto: 'A', scadenza: '2027-01-01', matricola: 'M1' }], vuoti_list: [], vuoti: 3 },
      CO2: { is_bulk: true, current_kg: 0, max_kg: 300 },
    },
    connected: { Spina: { tipo_gas: 'Argon', lotto: 'B', timestamp: 0, operatore: '' } },
  });
  const lines = (one: ReportedStore) =>
    gasLines(one).map(({ gas, full, empties, connected, detail }) =>
      [gas, full, empties, connected, detail.length].join('|'),
    );
  expect(lines(store())).toEqual([
    'Argon|0 Pz|0 Pz|1 Pz|1',
    'Azoto|1 Pz|3 Pz|-|2',
    'CO2|0 Kg su 300 Kg|-|-|0',
  ]);
  expect(lines(store('SLAVE'))).toEqual(['Argon|-|-|1 Pz|1', 'Azoto|-|-|-|0', 'CO2|0 Kg su 300 Kg|-|-|0']);
});

test("linen stocks count a laundry as external only if it is in the company's settings", () => {
  const movement = (esito: string, mittente: string, destinatario: string, valore: number) => ({
    ...record({ type: 'lavanderia', esito, mittente, destinatario }),
    valore,
    dettaglio_capi: [{ nome: 'Telo', quantita: valore }],
  });
  const records = [
    movement('SPORCO INVIATO', 'Camera 1', 'Hub', 10),
    movement('SPORCO INVIATO', 'Hub', 'sole', 6),
    movement('SPORCO INVIATO', 'Hub', 'Luna', 1),
    movement('PULITO RICEVUTO', 'Hub', 'Camera 1', 5),
    movement('PULITO RICEVUTO', 'Altrove', 'HUB', 7),
  ] as never;
  const piles = linenPiles(records, { main_hub: 'Hub', destinations: ['Sole'] });
  expect(Object.values(piles).map(({ pieces }) => pieces)).toEqual([0, 5, 3, 6, 0]);
  expect(piles.outside.items.get('Telo')).toBe(6);
});

test('printed texts are escaped, and missing values print nothing', () => {
  const written = '<img src=x onerror="alert(1)"> & co';
  const kept = '&lt;img src=x onerror=&quot;alert(1)&quot;&gt; &amp; co';
  expect(
    markupOf(html`<b class=${written}>${[written, 0, html`<i>${nothing}${undefined}${null}</i>`]}</b>`),
  ).toBe(`<b class="${kept}">${kept}0<i></i></b>`);
  expect(markupOf(nothing)).toBe('');
  // An object in a stored record may look like a template. It must not be printed as one.
  expect(markupOf(html`<b>${{ strings: [written], values: [] }}</b>`)).toBe('<b></b>');
});
