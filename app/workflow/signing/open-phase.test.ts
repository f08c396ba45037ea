import { Timestamp } from 'firebase/firestore';
import { describe, expect, it, test } from 'vitest';
import { earlierNamesOf, type Product } from '../../goods/product-record';
import { byName, equipmentFrom } from '../../readings/equipment-record';
import type { Fridge } from '../minibar/minibar';
import { DEFAULT_SCHEDULE } from '../schedule-record';
import type { DraftContext } from './draft';
import { machineStatuses, readingsCountFrom, sensorsCountFrom } from './machine-status';
import { buildOpenPhase, type PhaseSources } from './open-phase';
import { movedSince, productText } from './phase-tasks';

const opening = {
  store: 'Trattoria',
  phase: 'APERTURA',
  place: '',
  early: false,
  since: new Date(2026, 2, 24, 8),
  day: '2026-03-24',
};
const equipment = (machines: Record<string, string>) =>
  Object.entries(machines).map(([name, type]) => [name, equipmentFrom({ name, type } as never)] as const);
const product = (name: string, category = 'Latticini') =>
  ({ code: name.toUpperCase(), name, category, pos_ven: null }) as Product;
const item = (name: string, rest = {}) => ({ isCategory: false, code: name.toUpperCase(), name, ...rest });

const sources = (given: Partial<PhaseSources>): PhaseSources => ({
  checks: [],
  products: { random: false, items: [] },
  catalogue: [],
  equipment: [],
  statuses: new Map(),
  fridge: null,
  ...given,
});

describe("the tasks of a phase follow the store's configuration", () => {
  it('a product that is configured twice for a phase is listed once, with its first location', () => {
    const catalogue = [product('Burro'), product('Latte'), product('Uova', 'Varie')];
    const items = [
      item('Latte', { loc: 'Banco' }),
      { isCategory: true, name: 'Latticini', loc: 'Cella' },
      item('Uova'),
    ];
    const { products } = buildOpenPhase(
      opening,
      sources({ products: { random: false, items }, catalogue }),
      {},
      'a',
    );
    expect(products.map(productText)).toEqual([
      'Latte (LATTE) [Banco]',
      'Burro (BURRO) [Cella]',
      'Uova (UOVA) ',
    ]);
  });

  it('if a category is renamed, a phase still lists its products, except those moved elsewhere', () => {
    const asked = { random: false, items: [{ isCategory: true, name: 'Latticini' }] };
    const moved = (name: string, category: string) => ({
      ...product(name, category),
      categorie_precedenti: ['Latticini'],
    });
    const codes = (catalogue: Product[]) =>
      buildOpenPhase(opening, sources({ products: asked, catalogue }), {}, 'a').products.map(
        ({ name }) => name,
      );
    const [butter, milk, eggs] = [
      moved('Burro', 'Latte e derivati'),
      moved('Latte', 'Bar'),
      product('Uova', 'Bar'),
    ];
    expect(codes([butter, milk, eggs])).toEqual(['Burro']);
    expect(codes([butter, milk, eggs, product('Panna')])).toEqual(['Panna']);
    expect(earlierNamesOf('Latte e derivati', [butter, milk, eggs])).toEqual(['Latticini']);
    expect(earlierNamesOf('Bar', [butter, milk, eggs])).toEqual([]);
  });

  test.each([
    ['temp_control', ['Bar', 'Forno', 'cella']],
    ['macchinario_Forno', ['Forno']],
    ['macchinario_Sold', undefined],
    ['tipo_freddo', ['Bar', 'cella']],
    ['tipo_olio', undefined],
  ])('a check of type %s asks for these machines: %j', (type, machines) => {
    const checks = [{ text: 'Temperature', type }];
    const found = sources({
      checks,
      equipment: equipment({ cella: 'freddo', Forno: 'caldo', Bar: 'freddo' }),
    });
    expect(buildOpenPhase(opening, found, {}, 'a').blocks).toEqual(
      machines ? [{ title: 'Temperature', machines }] : [],
    );
    expect(buildOpenPhase(opening, sources({ checks }), {}, 'a').blocks).toEqual([
      { title: 'Controllo Parametri', machines: [] },
    ]);
  });
});

describe('a reopened phase keeps the typed lot numbers of its products', () => {
  const names = ['Burro', 'Latte', 'Panna', 'Uova', 'Yogurt'];
  const lots = (typed: Record<string, string>, random: boolean, items = names) => {
    const rows = Object.keys(typed);
    const draft = {
      products: rows.map((name, row) => ({ index: `${row}`, lotto: typed[name]!, scad: '' })),
    };
    const bearings = { products: rows.map((name) => name.toUpperCase()) };
    const products = { random, items: items.map((name) => item(name)) };
    const open = buildOpenPhase(opening, sources({ products }), { draft, bearings }, 'a');
    return open.products.map(({ name, lotto }) => `${name} ${lotto}`.trim());
  };

  it('once a lot number is typed, the random sample of products stays the same', () => {
    for (let opened = 0; opened < 20; opened++)
      expect(lots({ Yogurt: '', Latte: 'L1', Burro: '' }, true)).toEqual(['Yogurt', 'Latte L1', 'Burro']);
  });

  it('typed lot numbers stay with their products when the list changes', () => {
    expect(lots({ Latte: 'L1', Uova: 'L2' }, false, ['Burro', 'Uova', 'Latte'])).toEqual([
      'Burro',
      'Uova L2',
      'Latte L1',
    ]);
    const sample = lots({ Latte: 'L1', Uova: 'L2', Burro: '' }, true, ['Panna', 'Uova', 'Yogurt']);
    expect(sample.toSorted()).toEqual(['Panna', 'Uova L2', 'Yogurt']);
  });
});

it('a check-out drops a minibar draft; from the next day, any change of the minibar drops it', () => {
  const lot = { lotto: 'A', scadenza: '2027-01-31' };
  const lots = [{ ...lot, consumed: true, isNew: false }];
  const draft = { minibarState: { Acqua: { maxQty: 3, code: 'ACQUA', lots } } };
  const fridgeBefore = { inventory: { Acqua: [lot] }, bill: {} };
  const consumo = { Acqua: { code: 'ACQUA', qty: 1 } };
  const changes: Partial<Fridge>[] = [
    {},
    { leftAt: 5 },
    { inventory: { Acqua: [{ ...lot, lotto: 'B' }] } },
    // A colleague has charged the guest for one piece, and replaced it with a piece of the same batch.
    { bill: consumo },
    { departed: [{ ospite: 'Rossi', consumo }] },
  ];
  const goesOn = (begun: Partial<DraftContext>) =>
    changes.map((changed) => {
      const fridge = { ...fridgeBefore, ...changed };
      const given = sources({ products: { random: false, items: [item('Acqua')] }, fridge });
      const open = buildOpenPhase(opening, given, { draft, bearings: { fridgeBefore, ...begun } }, 'a');
      return open.fridgeBefore !== fridge;
    });
  expect(goesOn({ day: '2026-03-23' })).toEqual([true, false, false, false, false]);
  // On the same day, only a check-out (`leftAt`) discards the draft of a minibar check. Other differences may come from
  // an old cache.
  expect(goesOn({ day: opening.day })).toEqual([true, false, true, true, true]);
  // The user has left the phase only to take a reading: the draft stays, whatever has changed.
  expect(goesOn({ day: opening.day, since: +opening.since })).toEqual([true, true, true, true, true]);
});

it('if a draft lacks the time of its minibar check, the time when its phase was opened is used', () => {
  const fridge = { inventory: {}, bill: {}, seenAt: 3 };
  const seenAt = (before: object) => {
    const bearings = { since: 1, fridgeBefore: { ...fridge, seenAt: undefined, ...before } };
    // The draft as the browser stores it, without undefined fields.
    const kept = JSON.parse(JSON.stringify({ draft: { minibarState: {} }, bearings }));
    return buildOpenPhase(opening, sources({ fridge }), kept, 'a').fridgeBefore?.seenAt;
  };
  expect([seenAt({}), seenAt({ seenAt: 2 }), seenAt({ leftAt: 5 })]).toEqual([1, 2, 3]);
});

it('a product counts as recently moved out of its category if the time is recent or unreadable', () => {
  const asked = { random: false, items: [{ isCategory: true, name: 'Bibite' }] };
  const moved = (name: string, changed: unknown, category = 'Bevande') => ({
    ...product(name, category),
    categorie_precedenti: ['Bibite'],
    timestamp_modifica: changed as Timestamp,
  });
  const catalogue = [
    moved('Acqua', Timestamp.fromMillis(2000)),
    moved('Birra', Timestamp.fromMillis(1000)),
    moved('Cola', '24/3/2026'),
    moved('Vino', Timestamp.fromMillis(2000), 'Bibite'),
  ];
  expect(movedSince(1500, asked, catalogue).map(({ name }) => name)).toEqual(['Acqua', 'Cola']);
});

it('a renamed product keeps the minibar pieces that were stored under its former name', () => {
  const items = [item('Acqua naturale', { nomi_precedenti: ['Acqua'] })];
  const inventory = { Acqua: [{ lotto: 'A', scadenza: '2027-01-31' }] };
  const fridge = { inventory, bill: {} };
  const { minibar } = buildOpenPhase(
    opening,
    sources({ products: { random: false, items }, fridge }),
    {},
    'a',
  );
  expect(minibar?.['Acqua naturale']?.lots).toMatchObject(inventory.Acqua);
});

it('a draft keeps the answers to current questions, even to one called "__proto__"', () => {
  const checks = ['constructor', "L'acqua è calda?", '__proto__'].map((text) => ({ text, type: 'standard' }));
  const draft = JSON.parse(
    '{"checksObj":{"__proto__":{"status":true,"note":""},"Old":{"status":true,"note":""}}}',
  );
  expect([...buildOpenPhase(opening, sources({ checks }), { draft }, 'a').answers.keys()]).toEqual([
    '__proto__',
  ]);
});

test('a machine counts as read after any reading since the phase began, even one just saved', () => {
  const at = (hour: number, minute = 0) => new Date(2026, 2, 24, hour, minute);
  const reading = (macchinario: string, moment: Date, rest = {}) => ({
    macchinario,
    temperatura: 3,
    timestamp: Timestamp.fromDate(moment),
    ...rest,
  });
  const readings = [
    reading('Bar', at(8), { temperatura: 4 }),
    reading('Bar', at(7), { url_immagine: 'x' }),
    reading('Cella', at(6, 50)),
    reading('Forno', at(7), { is_iot: true }),
    reading('Cella 2', at(7, 10), { stato: '⚠️ FUORI RANGE', azione_correttiva: 'Regolato' }),
    reading('Friggitrice', at(7, 20), { stato: '✅ CAMBIO', azione_correttiva: 'Olio nuovo' }),
    reading('Sonda', at(7, 30), { is_iot: true, stato: '⚠️ FUORI RANGE' }),
  ];
  const saved = { done: true, hasPhoto: true, valore: 70, cloro: '--', ph: '--', isAlarm: false } as const;
  const mark = (moment: Date) => ({ ...saved, at: moment.getTime() });
  // Readings just saved on this device count only if they were taken since the phase began. A colleague's later reading
  // replaces them.
  const just = { Forno: mark(at(7, 5)), Cella: mark(at(6, 50)), Bar: mark(at(7, 30)) };
  const from = readingsCountFrom('APERTURA', DEFAULT_SCHEDULE, '2026-03-24', at(8, 30));
  const renamed = equipmentFrom({ name: 'Cella carni', nomi_precedenti: ['Cella 2'] });
  const statuses = machineStatuses(readings, from, just, byName([renamed]));
  expect(
    [...statuses].map(([name, { valore, hasPhoto, isAlarm }]) => [name, valore, hasPhoto, isAlarm]),
  ).toEqual([
    ['Bar', 4, false, false],
    ['Forno', 70, true, false],
    ['Cella carni', 3, false, true],
    ['Friggitrice', 3, false, false],
    ['Sonda', 3, false, true],
  ]);
  expect(readingsCountFrom('CHIUSURA', DEFAULT_SCHEDULE, '2026-03-24', at(15, 30))).toEqual(at(15));
  expect(readingsCountFrom('CHIUSURA', DEFAULT_SCHEDULE, '2026-03-24', at(24, 30))).toEqual(at(18));
  expect(readingsCountFrom('HK_FERMATA', DEFAULT_SCHEDULE, '2026-03-24', at(15, 30))).toEqual(at(0));
});

test("at a vehicle's next destination, only sensor readings of the last hour still count", () => {
  const at = (hour: number, minute = 0) => new Date(2026, 2, 24, hour, minute);
  const signed = at(12, 10);
  const statusesAt = (now: Date) => {
    const readings = [true, false].map((is_iot) => ({
      macchinario: is_iot ? 'Vano' : 'Cella',
      temperatura: 3,
      timestamp: Timestamp.fromDate(at(12)),
      is_iot,
    }));
    return [...machineStatuses(readings, signed, {}, {}, sensorsCountFrom(at(0), signed, now)).keys()];
  };
  expect(statusesAt(at(12, 20))).toEqual(['Vano']);
  expect(statusesAt(at(13, 20))).toEqual([]);
  // If nothing was signed before, sensor readings count from the start of the phase.
  expect(sensorsCountFrom(at(7), at(7), at(7, 30))).toEqual(at(7));
});
