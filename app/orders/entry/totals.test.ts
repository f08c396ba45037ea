import { expect, test } from 'vitest';
import type { FormulaState } from '../../ordering/formulas';
import { orderFrom } from '../../ordering/order';
import { totalsOf } from './totals';

test('A table pays its dishes, its covers and its seats, less what guests have paid online', () => {
  const table = { sala: 'Sala', covers: 6, perCover: 2, formulas: [], lines: [] };
  expect(totalsOf(table)).toMatchObject({ total: 12, paid: 0, coperti: 6 });
  expect(totalsOf({ ...table, sala: 'ASPORTO' })).toMatchObject({ total: 0 });

  const lines = [
    { prezzo: 0.1, qty: 3, pagato_online: true },
    { prezzo: 0, qty: 2 },
  ];
  const order = orderFrom({ coperti: 4, carrello: [{ id: 'a', pagato_online: true }] });
  const formulas = [{ nome: 'Sushi', postiEffettivi: 2, prezzo: 25 } as FormulaState];
  expect(totalsOf({ ...table, lines, order })).toMatchObject({ total: 8.3, paid: 8.3, due: 0, coperti: 4 });
  expect(totalsOf({ ...table, lines, order, formulas })).toMatchObject({ total: 58.3, paid: 8.3, due: 50 });
  order.formula_ayce.Sushi = { pagato_online: true } as never;
  expect(totalsOf({ ...table, lines, order, formulas })).toMatchObject({ due: 0 });
});
