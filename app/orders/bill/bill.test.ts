import { expect, test } from 'vitest';
import { linesFrom, type OpenOrder, orderFrom } from '../../ordering/order';
import { billNote, billOf, printedLines, type Served } from './bill';

const order = (stored: object): OpenOrder => ({ ...orderFrom(stored), id: '1' });

function served({
  sala = 'Sala',
  lines = [{}],
  ...stored
}: {
  sala?: string;
  lines?: object[];
  [field: string]: unknown;
}): Served {
  const table = { sala, tavolo: '1', covers: 2, company: 'DA GINO', perCover: 2 };
  return { ...table, lines: linesFrom(lines), order: order({ carrello: lines, ...stored }) };
}

test('a bill holds formulas, dishes and covers, and marks what was paid online', () => {
  const formula_ayce = { Sushi: { posti: 3, prezzo_unitario: 25 }, Grill: { posti: 0, prezzo_unitario: 20 } };
  const roll = { nome: 'Roll', is_ayce_item: true, ayce_formula: 'Sushi', pagato_online: true };
  const cases: [table: Served, lines: string[], note: object][] = [
    [
      served({ coperti: 4, formula_ayce, lines: [{ nome: 'Acqua', prezzo: 2, qty: 2 }] }),
      ['3 Formula Sushi 25', '2 Acqua 2'],
      { copertiQuantita: 4, copertoCostoUnitario: 2, totaleGiaPagato: 0, totaleDaSaldare: 87 },
    ],
    [
      served({ coperti: 0, formula_ayce, lines: [roll, { nome: 'Acqua', prezzo: 2 }] }),
      ['3 (V) Formula Sushi 25', '1 (V) Roll 0', '1 Acqua 2'],
      { copertiQuantita: 2, copertoPagato: true, totaleGiaPagato: 79, totaleDaSaldare: 2 },
    ],
    // Two have paid for their seats, and somebody who came later has not.
    [
      served({ formula_ayce, lines: [roll, { ...roll, pagato_online: false, posti_formula: 1 }] }),
      ['2 (V) Formula Sushi 25', '1 Formula Sushi 25', '1 (V) Roll 0', '1 Roll 0'],
      { totaleGiaPagato: 52, totaleDaSaldare: 25 },
    ],
    [
      served({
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
    const bill = billOf(table);
    expect(
      printedLines(bill, table.lines).map(({ qty, nome, prezzo }) => `${qty} ${nome} ${prezzo}`),
    ).toEqual(lines);
    expect(billNote(bill, table)).toMatchObject(note);
  }
});

test('a bill charges the seats of a formula that are about to be sent, and those of one that has left the menu', () => {
  const formula_ayce = { Pranzo: { posti: 3, prezzo_unitario: 25 }, Cena: { posti: 1, prezzo_unitario: 30 } };
  const table = served({ coperti: 4, formula_ayce });
  const cena = { nome: 'Cena', partita: 'speciale_1', postiDb: 1, postiEffettivi: 2, prezzo: 30 };
  const formulas = [{ ...cena, giriInviati: 1, bevandeUsate: 1, inAttesaConsegna: false }];
  expect(billOf({ ...table, perCover: 0, formulas })).toMatchObject({ total: 135, due: 135 });
});

test('what was settled at the till is not asked for again, unless more has been ordered since', () => {
  const pizza = { nome: 'Pizza', prezzo: 8 };
  const paid = served({ sala: 'ASPORTO', stato_pagamento: 'pagato', lines: [pizza] });
  expect(billNote(billOf(paid), paid)).toMatchObject({ statoPagamento: 'pagato' });
  const more = { ...paid, lines: linesFrom([{ ...pizza, qty: 2 }]) };
  expect(billNote(billOf(more), more)).not.toHaveProperty('statoPagamento');
});
