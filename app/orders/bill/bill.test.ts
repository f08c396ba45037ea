import { expect, test } from 'vitest';
import { accountOf } from '../../ordering/account';
import { type OpenOrder, orderFrom } from '../../ordering/order';
import { type BillData, billNote, printedLines } from './bill';

const order = (stored: object): OpenOrder => ({ ...orderFrom(stored), id: '1' });

function billOf({
  sala = 'Sala',
  lines = [{}],
  ...stored
}: {
  sala?: string;
  lines?: object[];
  [field: string]: unknown;
}): BillData {
  const table = order({ sala, coperti: 2, carrello: lines, ...stored });
  return {
    sala,
    tavolo: '1',
    company: 'DA GINO',
    lines: table.carrello,
    account: accountOf(table, 2),
    order: table,
  };
}

test('the bill lists formulas, dishes and covers, and marks what was paid online', () => {
  const formula_ayce = { Sushi: { posti: 3, prezzo_unitario: 25 }, Grill: { posti: 0, prezzo_unitario: 20 } };
  const roll = { nome: 'Roll', is_ayce_item: true, ayce_formula: 'Sushi', pagato_online: true };
  const cases: [table: BillData, lines: string[], note: object][] = [
    [
      billOf({ coperti: 4, formula_ayce, lines: [{ nome: 'Acqua', prezzo: 2, qty: 2 }] }),
      ['3 Formula Sushi 25', '2 Acqua 2'],
      { copertiQuantita: 4, copertoCostoUnitario: 2, totaleGiaPagato: 0, totaleDaSaldare: 87 },
    ],
    [
      billOf({ coperti: 0, formula_ayce, lines: [roll, { nome: 'Acqua', prezzo: 2 }] }),
      ['3 (V) Formula Sushi 25', '1 (V) Roll 0', '1 Acqua 2'],
      { copertiQuantita: 0, copertoPagato: false, totaleGiaPagato: 75, totaleDaSaldare: 2 },
    ],
    // Two guests have paid online for their seats, a third has not.
    [
      billOf({ formula_ayce, lines: [roll, { ...roll, pagato_online: false, posti_formula: 1 }] }),
      ['2 (V) Formula Sushi 25', '1 Formula Sushi 25', '1 (V) Roll 0', '1 Roll 0'],
      { totaleGiaPagato: 54, totaleDaSaldare: 25 },
    ],
    [
      billOf({
        sala: 'ASPORTO',
        formula_ayce,
        metodo_consegna: 'consegna',
        lines: [{ nome: 'Pizza', prezzo: 8 }],
      }),
      ['1 Pizza 8'],
      {
        isAsporto: true,
        titoloAsporto: '🛵 CONSEGNA A DOMICILIO',
        copertoCostoUnitario: 0,
        totaleDaSaldare: 8,
      },
    ],
  ];
  for (const [table, lines, note] of cases) {
    expect(printedLines(table).map(({ qty, nome, prezzo }) => `${qty} ${nome} ${prezzo}`)).toEqual(lines);
    expect(billNote(table)).toMatchObject(note);
  }
});

test('a bill paid at the till is marked as such, and dishes ordered afterwards are due', () => {
  const pizza = { nome: 'Pizza', prezzo: 8 };
  const paid = billOf({ stato_pagamento: 'pagato', lines: [pizza] });
  expect(billNote(paid)).toMatchObject({ statoPagamento: 'pagato', pagatoInCassa: true, totaleDaSaldare: 0 });
  const incassato = { righe: [{ cassa: 8 }], coperti: { cassa: 4 } };
  const more = billOf({ incassato, lines: [pizza, { nome: 'Caffè', prezzo: 1.5 }] });
  expect(printedLines(more).map(({ nome }) => nome)).toEqual(['(V) Pizza', 'Caffè']);
  expect(billNote(more)).toMatchObject({ totaleGiaPagato: 12, totaleDaSaldare: 1.5, copertoPagato: true });
  expect(billNote(more)).not.toHaveProperty('statoPagamento');
});
