import { expect, it, test } from 'vitest';
import {
  type Bill,
  chargedBill,
  type Inventory,
  inventoryOf,
  isFull,
  markIncomplete,
  minibarLines,
  minibarOf,
  minibarRows,
  settle,
} from './minibar';

const lot = (lotto: string, scadenza = '2027-01-31') => ({ lotto, scadenza });
const water = { code: 'H2O', name: 'Acqua', loc: '', qty: 3 };

/** Somebody opens the fridge, takes and refills by lot, and signs over what the room's record holds by then. */
function see(known: Inventory, taken: string[], added: string[], stored = known, bill: Bill = {}) {
  const minibar = minibarOf([water], known);
  const { lots } = minibar.Acqua!;
  for (const one of lots) one.consumed = taken.includes(one.lotto);
  lots.push(...added.map((lotto) => ({ ...lot(lotto), consumed: false, isNew: true })));
  const settled = settle(minibar, known, stored);
  return { settled, inventory: inventoryOf(settled), bill: chargedBill(bill, settled) };
}

const opened = { Acqua: [lot('A'), lot('B')] };

it('charges what was taken, keeps the rest, and says so in both records', () => {
  const { settled, inventory, bill } = see(opened, ['A'], ['C'], opened, { Acqua: { code: 'OLD', qty: 2 } });
  expect(inventory).toEqual({ Acqua: [lot('B'), lot('C')] });
  expect(bill).toEqual({ Acqua: { code: 'OLD', qty: 3 } });
  expect(minibarRows(settled)).toEqual([
    {
      task: 'Acqua',
      esito: 1,
      valore: 'Rimanenti: 2/3 | Consumati: 1 | Ricaricati: 1',
      tipo: 'prodotto',
      lotti: [lot('B'), lot('C')],
    },
  ]);
  expect(minibarLines(settled)).toEqual([
    '📦 Acqua (Rimasti: 2pz) [Scarico: 1pz] [Carico: 1pz] [L: B S: 2027-01-31] [L: C S: 2027-01-31]',
  ]);
});

test.each<[string, string[], string[], number, string]>([
  ['another piece taken and one refilled', ['B'], ['D'], 2, 'C D'],
  ['the same piece taken', ['A'], [], 1, 'B C'],
  ['nothing taken', [], [], 1, 'B C'],
])('two devices at once: %s', (_, taken, added, charged, left) => {
  const first = see(opened, ['A'], ['C']);
  const second = see(opened, taken, added, first.inventory, first.bill);
  expect(second.bill.Acqua?.qty).toBe(charged);
  expect(second.inventory.Acqua!.map(({ lotto }) => lotto).join(' ')).toBe(left);
});

it('knows a piece again whose lot was corrected', () => {
  const minibar = minibarOf([water], opened);
  minibar.Acqua!.lots[0]!.lotto = 'A1';
  expect(inventoryOf(settle(minibar, opened, opened))).toEqual({ Acqua: [lot('A1'), lot('B')] });
});

it('asks for the lots of what is in the fridge alone, and has no more room than its full stock', () => {
  const minibar = minibarOf([{ ...water, qty: 2 }], { Acqua: [lot(''), lot('B')], Vino: [lot('V')] });
  expect(Object.keys(minibar)).toEqual(['Acqua']);
  expect([isFull(minibar.Acqua!), markIncomplete(minibar)]).toEqual([true, true]);
  minibar.Acqua!.lots[0]!.consumed = true;
  expect([isFull(minibar.Acqua!), markIncomplete(minibar)]).toEqual([false, false]);
});
