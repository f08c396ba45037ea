import { expect, test } from 'vitest';
import { changedLists, withMachineRenamed } from './checks-record';
import { changedProducts, productChecksFrom } from './product-checks-record';

test('renaming a machine does not change checklist questions that the app cannot read', () => {
  const odd = [
    { text: { it: 'Pavimento pulito' } },
    { domanda: 'Cappa pulita' },
    { text: 'Luci', nota: 'anche in sala' },
  ];
  const asking = (name: string) => ({ text: 'Temperatura', type: `macchinario_${name}`, nota: 'due volte' });
  const stored = { APERTURA: [...odd, asking('Frigo')], CHIUSURA: 'Luci spente' };
  expect(changedLists(stored as never, (lists) => withMachineRenamed(lists, 'Frigo', 'Frigo 2'))).toEqual({
    ...stored,
    APERTURA: [...odd, asking('Frigo 2')],
  });
});

test('product checks stored as a plain array are read, and a change keeps unreadable entries', () => {
  const milk = { isCategory: false, code: 'L1', name: 'Latte', nota: 'fresco' };
  const stored = { APERTURA: [milk, 'Uova?'], TURNO: { random: true, items: [milk], nota: 'x' } } as never;
  expect(productChecksFrom(stored).APERTURA).toEqual({ random: false, items: [milk] });
  const drawn = changedProducts(stored, (checks) => ({
    ...checks,
    APERTURA: { ...checks.APERTURA!, random: true },
  }));
  expect(drawn).toMatchObject({
    APERTURA: { random: true, items: [milk, 'Uova?'] },
    TURNO: { random: true, items: [milk], nota: 'x' },
  });
});
