import { beforeAll, expect, test } from 'vitest';
import { loadAllTables, setLanguage } from '../../shell/dictionary';
import { matchingWaste, monthFigures, priceOf } from './figures';
import { costOf, knownSum, type ListedWaste, sentenceOf, unknownRest } from './waste-record';

beforeAll(loadAllTables);

const waste = (differs: Partial<ListedWaste>): ListedWaste => ({
  id: '1',
  product_code: 'FAR-001',
  product_name: 'Farina',
  um: 'Kg',
  qty: 2.5,
  reason: 'Scaduto / Data Superata',
  cost: 9,
  notes: '',
  operatore: 'anna',
  timestamp: 0,
  locale: 'Trattoria',
  ...differs,
});

test.each([
  ['half a kilo', 2.5, 3.6, '9.00'],
  ['a floating-point error', 3, 1.1, '3.30'],
  ['half a cent', 0.5, 0.25, '0.13'],
  ['a product without a cost', 4, 0, '0.00'],
  ['a negative quantity', -2, 1.5, '-3.00'],
  ['an unreadable quantity', null, 1.5, '0.00'],
])('a loss costs its quantity times its price: %s', (_, quantity, unit_cost, shown) => {
  expect(priceOf(quantity, { unit_cost }).toFixed(2)).toBe(shown);
});

test.each([
  ['it', {}, 'SCARTO: 2.5 Kg - Danno: € 9.00 - Causale: Scaduto / Data Superata (Note: N/A)', 9],
  ['en', {}, 'WASTE: 2.5 Kg - Loss: € 9.00 - Reason: Scaduto / Data Superata (Notes: N/A)', 9],
  [
    'it',
    { qty: 3, cost: 3 * 1.1, reason: 'Altro', notes: "$& {costo} Danno: € 99 $'" },
    "SCARTO: 3 Kg - Danno: € 3.30 - Causale: Altro (Note: $& {costo} Danno: € 99 $')",
    3.3,
  ],
] as const)(
  "the cost is read back from the register's sentence (%s)",
  (language, differs, sentence, cost) => {
    setLanguage(language);
    const azione = sentenceOf(waste(differs));
    setLanguage('it');
    expect(azione).toBe(sentence);
    expect(costOf({ azione })).toBe(cost);
  },
);

test.each([undefined, null, '', 'Buttato', 'Danno: € molto', 'Danno: € .'])(
  'waste counts as € 0 if its register entry has no amount: %s',
  (azione) => expect(costOf({ azione })).toBe(0),
);

const at = (day: string) => waste({ timestamp: new Date(day).getTime() });

test('the waste figures of a month include only records of that month and year', () => {
  const log = ['2027-03-02T09:00', '2026-03-02T09:00', '2026-03-01T00:00', '2026-02-28T23:59:59.999'].map(at);
  expect(monthFigures(log, new Date('2026-03-31T23:00'))).toEqual({ count: 2, cost: 18, rest: '' });
});

test("the store's log and the head office show the same sum of rounded costs", () => {
  const log = [waste({ cost: 2.475 }), waste({ cost: 2.475 })];
  const inRegister = log.reduce((sum, loss) => sum + costOf({ azione: sentenceOf(loss) }), 0);
  expect(monthFigures(log, new Date(0)).cost).toBe(inRegister);
});

test("if a product's cost is unreadable, its waste has an unknown cost, not € 0", () => {
  const log = [waste({}), waste({ cost: priceOf(3, { unit_cost: Number.NaN }) })];
  const azione = log.map(sentenceOf);
  expect(azione[1]).toContain('Danno: € ? - Causale');
  const costs = azione.map((one) => costOf({ azione: one }));
  expect([knownSum(costs), unknownRest(costs)]).toEqual([9, ' + ?']);
  expect(monthFigures(log, new Date(0))).toEqual({ count: 2, cost: 9, rest: ' + ?' });
});

test('the log is filtered by whole days and by reason', () => {
  const days = { from: new Date('2026-03-01T00:00'), to: new Date('2026-03-02T23:59:59.999') };
  const inside = [at('2026-03-01T00:00'), at('2026-03-02T23:59:59')];
  const log = [...inside, at('2026-02-28T23:59:59'), at('2026-03-03T00:00')];
  expect(matchingWaste(log, { ...days, reason: 'ALL' })).toEqual(inside);
  expect(matchingWaste(log, { from: null, to: null, reason: 'ALL' })).toEqual(log);
  expect(matchingWaste(log, { ...days, reason: 'Altro' })).toEqual([]);
});
